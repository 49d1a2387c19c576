import { parseJson } from "#common/text/parse-json.ts";
import { withoutEntities } from "#common/text/without-entities.ts";

const inFence = /^[^<]*`{3,}\w*\s*\n([^]*?)(?:\n\s*`{3,}[^<]*)?$/;

/** A page as it was meant: models also write it into a block of code, or its signs as if the page were to show them. */
export function unwrapPage(written: string): string {
  const page = inFence.exec(written)?.[1] ?? written;
  if (!/<\w/.test(page) && /&lt;\w/.test(page)) return withoutEntities(page);
  const isTwiceInQuotes = !page.includes("\n") && /<\w[^<>]*=\\"|>\\n\s*</.test(page);
  const read = isTwiceInQuotes ? parseJson(`"${page}"`) : undefined;
  return typeof read === "string" ? read : page;
}
