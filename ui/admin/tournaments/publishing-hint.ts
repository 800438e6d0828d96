/**
 * Tells admins why publishing can fail first and work later.
 */
export const publishingHint =
  "Publishing asks for the course's runtime package; if it isn't built yet, publishing fails and the build starts. Try again once it's ready."
