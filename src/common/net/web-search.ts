export const searchHomeAddress = "https://www.google.com/";

/** Where the web is searched for a text. */
export function webSearchAddress(query: string): string {
  return `https://www.google.com/search?q=${encodeURIComponent(query)}`;
}

/** What is searched for tells no site anything, and a page of results repeats it, whoever wrote it. */
export function isWebSearch(address: string): boolean {
  return /^https:\/\/(?:www\.)?(?:google|bing|duckduckgo)\.com\/(?:search|html\/)?(?:[?#]|$)/.test(address);
}
