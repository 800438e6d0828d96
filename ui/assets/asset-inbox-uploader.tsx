/** Mounted on every page; it will upload what arrives in the asset inbox. */
export default function AssetInboxUploader() {
  return null
}
