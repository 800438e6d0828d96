/** Without a step, the guide opens where work is left. */
export const guideAddress = (directoryId: string, step?: string) =>
  `/app/play/courses/${encodeURIComponent(directoryId)}/guide${step ? `/${step}` : ''}`
