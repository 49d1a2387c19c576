/** Parts of a line. */
const inline = "a, abbr, b, cite, em, font, i, mark, small, span, strong, u";
const fewestWords = 4;

/** Whether a link stands in the midst of a text, as in a letter or a comment, or its site itself says that others have written it. */
export function standsInText(link: Element): boolean {
  if (/\b(?:ugc|nofollow)\b/i.test(link.getAttribute("rel") ?? "")) return true;
  let line = link.parentElement;
  while (line?.matches(inline)) line = line.parentElement;
  // Rows and titles say more than their link, too.
  if (!line || line.matches("li, td, th, dt, h1, h2, h3, h4, h5, h6, label, nav, [role=row], [role=listitem]")) return false;
  const texts = [...line.childNodes].filter((part) => part instanceof Text || (part instanceof Element && part.matches(inline) && !part.matches("a") && !part.contains(link)));
  return (texts.map((part) => part.textContent).join(" ").match(/\p{L}+/gu) ?? []).length >= fewestWords;
}
