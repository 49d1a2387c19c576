import { generalPath } from "./general-path.ts";

export interface PageLink {
  path: string;
  /** Its words are the app's own, and not those of a record. */
  isInMenu: boolean;
}

const mostRoutes = 80;

/** The ways through an app, as far as this page shows them. */
export function findRoutes(links: readonly PageLink[]): string[] {
  const menu = links.filter(({ isInMenu }) => isInMenu).map(({ path }) => path);
  const ownWords = new Set(menu.flatMap((path) => path.split("/")));
  const isOwnWord = (word: string) => ownWords.has(word);
  const others = links.filter(({ isInMenu }) => !isInMenu).map(({ path }) => {
    const general = generalPath(path, isOwnWord).split("/");
    // Elsewhere on a page, words that are joined mostly come from a title or a name.
    return general.map((word) => (/\w[-_.]\w/.test(word) && !isOwnWord(word) ? ":id" : word)).join("/");
  });
  return [...new Set([...menu.map((path) => generalPath(path, isOwnWord)), ...others])].slice(0, mostRoutes);
}
