/** Pictures of what the ground can be made of. */
export const blackCinderPicture = new URL('./textures/desert/blackCinder.webp', import.meta.url)
  .href
