export type RegisterRecord = { displayName: string; email: string; password: string }

export type RegisterReply = { emailVerification?: { required?: boolean } }
