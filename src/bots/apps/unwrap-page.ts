import { parseJson } from "#common/text/parse-json.ts";

const inFence = /^[^<]*`{3,}\w*\s*\n([^]*?)(?:\n\s*`{3,}[^<]*)?$/;
const entities: Readonly<Partial<Record<string, string>>> = { lt: "<", gt: ">", quot: '"', "#39": "'", amp: "&" };

/** A page as it was meant: models also write it into a block of code, or its signs as if the page were to show them. */
export function unwrapPage(written: string): string {
  const page = inFence.exec(written)?.[1] ?? written;
  if (!/<\w/.test(page) && /&lt;\w/.test(page)) return page.replace(/&(lt|gt|quot|#39|amp);/g, (sign, name: string) => entities[name] ?? sign);
  const isTwiceInQuotes = !page.includes("\n") && /<\w[^<>]*=\\"|>\\n\s*</.test(page);
  const read = isTwiceInQuotes ? parseJson(`"${page}"`) : undefined;
  return typeof read === "string" ? read : page;
}
