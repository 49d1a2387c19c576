/** A quotation ends where another begins: a line of nothing but opening marks would else take minutes. */
const quotation = /"[^"\n]*"|“[^“”\n]*”|„[^„“\n]*“|`[^`\n]*`|^>.*$/gm;

/** What he quotes, others have said. */
export function withoutQuotations(text: string): string {
  return text.replace(quotation, '""');
}
