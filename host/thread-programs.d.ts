/** A program for a worker thread, bundled into one text. */
declare module '*?thread' {
  const program: string
  export default program
}
