/**
 * Draws a labelled button whose type keeps it from submitting a form around it.
 */
export function Button({ label }: { label: string }) {
  return <button type="button">{label}</button>;
}
