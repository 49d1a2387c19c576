export const searchHomeAddress = "https://www.google.com/";

/** Where the web is searched for a text. */
export function webSearchAddress(query: string): string {
  return `https://www.google.com/search?q=${encodeURIComponent(query)}`;
}

/** The same in the background, where no scripts run. */
export function plainSearchAddress(query: string): string {
  return `https://html.duckduckgo.com/html/?q=${encodeURIComponent(query)}`;
}
