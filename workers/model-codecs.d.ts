/** Codecs that come without types of their own. */
declare module 'draco3dgltf/*_nodejs.js' {
  const create: (options: { wasmBinary: ArrayBuffer }) => Promise<object>
  export default create
}

declare module 'assimpjs' {
  const create: (options: {
    locateFile(): string
  }) => Promise<import('../ui/assets/convert/converter-ports').ModelImporter>
  export default create
}
