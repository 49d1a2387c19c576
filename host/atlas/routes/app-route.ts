/** A page of the owner's app. */
export interface AppRoute {
  /** "/products/:id" */
  path: string;
  from: "router" | "file_names" | "server";
  /** The files that show it. */
  files: string[];
  /** Those that show what stands around it. */
  frame: string[];
  /** The file whose list of routes it stands in. */
  table?: string;
  /** A name that only the owner's folders give to a group of pages. */
  zone?: string | undefined;
}

/** "/cart" for "cart/", "//cart" and "/cart". */
export function tidyPath(path: string): string {
  return `/${path}`.replace(/\/{2,}/g, "/").replace(/(?<=.)\/$/, "");
}
