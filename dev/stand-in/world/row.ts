/** What the server keeps as its clients sent it. */
export type Row = { id: string; [field: string]: unknown }
