/** An input inside a "form". */
export interface FormField {
  /** Shows what is wrong with the value; true when nothing is. */
  validate(): boolean;
  /** Adds the value to the page's input values. */
  save(): void;
}

/** The inputs that are looked at before a page sends anything. */
export class PageForm {
  private readonly fields = new Set<FormField>();

  /** The result takes the field away again. */
  add(field: FormField): () => void {
    this.fields.add(field);
    return () => void this.fields.delete(field);
  }

  /** All fields show what is wrong with them. Only when nothing is, they are saved. */
  save(): void {
    const valid = [...this.fields].map((field) => field.validate());
    if (valid.every(Boolean)) for (const field of this.fields) field.save();
  }
}
