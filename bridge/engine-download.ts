/** Where players get the engine that the editor project needs. */
export const engineDownloadPage = 'https://www.unrealengine.com/download'
