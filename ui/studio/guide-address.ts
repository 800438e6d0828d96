export const guideAddress = (directoryId: string) =>
  `/app/play/courses/${encodeURIComponent(directoryId)}/guide`
