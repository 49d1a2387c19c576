/** Some models put a name between quotation marks. */
export function withoutMarks(name: string): string {
  return name.replace(/^[\s"'“”„‘’«»]+|[\s"'“”‘’«»]+$/g, "");
}
