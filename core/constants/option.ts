/** A choice of a select or a filter: the code the back-end knows, and the key (or name) that people read. */
export interface CodeOption {
  value: number;
  display: string;
}
