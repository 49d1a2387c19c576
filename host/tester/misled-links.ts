import type { SeenPage } from "./trial-page.ts";

export interface FollowedLink {
  from: string;
  path: string;
  label: string;
  /** What stands around it: its card, or its row. */
  about: string;
  /** Where it has led. */
  page: SeenPage;
}

export interface MisledLink {
  link: FollowedLink;
  /** What its page shows instead. */
  shown: string;
}

/**
 * Links of a list that lead to another entry's page. Most pages of a list say by their heading whose they are; one whose heading names
 * only another entry belongs to that.
 */
export function findMisled(links: readonly FollowedLink[]): MisledLink[] {
  const listOf = ({ from, path }: FollowedLink) => `${from}\0${path.replace(/(?<=\?).*|[^/?]*\/?$/, "")}`;
  // What stands at the top are pages of all kinds, each with a name of its own.
  return [...new Set(links.map(listOf))].filter((name) => !name.endsWith("\0/")).flatMap((name) => {
    const list = links.filter((link) => listOf(link) === name);
    for (const headingsOf of [({ headings }: SeenPage) => headings, ({ title }: SeenPage) => [title]]) {
      const entries = list.map((link) => {
        const headings = headingsOf(link.page).map(plain).filter(Boolean);
        return { link, headings, named: list.filter(({ about }) => headings.some((heading) => plain(about).includes(heading))) };
      });
      const sound = entries.filter(({ link, named }) => named.includes(link) && named.length === 1);
      const misled = entries.filter(({ link, named }) => named.length > 0 && !named.includes(link) && named.every(({ path }) => path !== link.path));
      if (sound.length > misled.length) return misled.map(({ link }) => ({ link, shown: headingsOf(link.page)[0] ?? "" }));
    }
    return [];
  });
}

function plain(text: string): string {
  return text.normalize("NFKC").toLowerCase().replace(/\s+/g, " ").trim();
}
