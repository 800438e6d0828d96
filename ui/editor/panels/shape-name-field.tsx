import { TextField } from './fields'

type ShapeNameFieldProps = { title: string; onRename: (name: string) => void }

/** Renames a step's shape; without a name it is called after its hole. */
export const ShapeNameField = ({ title, onRename }: ShapeNameFieldProps) => (
  <TextField
    label="Name"
    name="The shape's name"
    title="Name it; empty, it is named by its hole"
    allowEmpty
    value={title}
    onCommit={onRename}
  />
)
