import type { PageLink, SeenPage } from "./trial-page.ts";

export interface FollowedLink extends PageLink {
  from: string;
  /** Where it has led. */
  page: SeenPage;
}

export interface MisledLink {
  link: FollowedLink;
  /** What its page shows instead. */
  shown: string;
  /** The page that has to be mended. */
  at: string;
}

/**
 * Links of a list that lead to another entry's page. Most pages of a list say by their heading whose they are; one whose heading names
 * only another entry belongs to that.
 */
export function findMisled(links: readonly FollowedLink[], pages: readonly SeenPage[]): MisledLink[] {
  const found = [...findSwapped(links), ...findCopied(links, pages)];
  return found.filter(({ link }, index) => found.findIndex((other) => other.link === link) === index);
}

function findSwapped(links: readonly FollowedLink[]): MisledLink[] {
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
      if (sound.length > misled.length) return misled.map(({ link }) => ({ link, shown: headingsOf(link.page)[0] ?? "", at: link.path }));
    }
    return [];
  });
}

/** Two entries with one address: the second one names another page, and no link of it leads there. */
function findCopied(links: readonly FollowedLink[], pages: readonly SeenPage[]): MisledLink[] {
  const headingsOf = (page: SeenPage) => page.headings.map(plain).filter(Boolean);
  const isNamed = ({ names }: FollowedLink, page: SeenPage) => names.some((name) => headingsOf(page).includes(plain(name)));
  return links.filter((link) => {
    const isOthers = links.some((other) => other.from === link.from && other.path === link.path && other.about !== link.about && isNamed(other, link.page));
    return isOthers && !isNamed(link, link.page) && pages.some((page) => page.path !== link.page.path && isNamed(link, page));
  }).map((link) => ({ link, shown: link.page.headings[0] ?? "", at: link.from }));
}

function plain(text: string): string {
  return text.normalize("NFKC").toLowerCase().replace(/\s+/g, " ").trim();
}
