/** A text in a tag of its own, which nothing in it can end. */
export function withinTag(tag: string, text: string, attributes = ""): string {
  const inside = text.replace(new RegExp(`<(?=/?\\s*${tag})`, "gi"), "‹");
  return `<${tag}${attributes}>\n${inside}\n</${tag}>`;
}
