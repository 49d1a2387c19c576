export const searchHomeAddress = "https://www.google.com/";

/** Where the web is searched for a text. */
export function webSearchAddress(query: string): string {
  return `https://www.google.com/search?q=${encodeURIComponent(query)}`;
}

/** The same in the background, where no scripts run. */
export function plainSearchAddress(query: string): string {
  return `https://html.duckduckgo.com/html/?q=${encodeURIComponent(query)}`;
}

const searchEngine = /^(?:www\.)?google\.(?:com?\.)?[a-z]{2,3}$|^(?:(?:html|lite|www)\.)?duckduckgo\.com$|^(?:www\.)?bing\.com$/;

/** Whether a page lists what a search engine has found. Everybody can read that. */
export function isSearchPage(address: string): boolean {
  const { hostname = "", pathname = "", searchParams = new URLSearchParams() } = URL.parse(address) ?? {};
  return searchEngine.test(hostname) && /^\/(?:search|html\/?|lite\/?)?$/.test(pathname) && searchParams.has("q");
}
