import { type FieldsOf, lineForm } from '../../shared/line-form.ts'

/** Tells one line in a sentence, or null when it does not know the line. */
export type Narrator = (line: string) => string | null

export function narrator<const Form extends string>(form: Form, tell: (fields: FieldsOf<Form>) => string): Narrator {
  const read = lineForm(form)
  return line => {
    const fields = read(line)
    return fields && tell(fields)
  }
}
