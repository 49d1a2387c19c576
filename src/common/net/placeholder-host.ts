const nouns = "(?:account|api|app|company|domain|host(?:name)?|id|instance|name|org(?:ani[sz]ation)?|project|region|server|shop|site|store|subdomain|team|tenant|url|website|workspace)";
const reserved = /(?:^|\.)(?:example(?:\.(?:com|net|org|edu))?|invalid)$/i;
const placeholder = new RegExp(`^(?:your(?:[-_].*)?${nouns}|(?:sub)?domain|hostname|tenant)$`, "i");
const perhapsAnothers = new RegExp(`^(?:my[-_]?${nouns}|acme|example)$`, "i");

/** Nobody can ever own such a name. */
export function isReservedHost(host: string): boolean {
  return reserved.test(host);
}

/** "your-domain.example.com" stands in documents for the reader's own server. Whoever really answers there is a stranger. */
export function isPlaceholderHost(host: string): boolean {
  return isReservedHost(host) || host.split(".").some((label) => placeholder.test(label));
}

/** "mycompany.service.com" may be one, too, unless the owner has named it himself. */
export function mayBePlaceholderHost(host: string): boolean {
  return isPlaceholderHost(host) || host.split(".").some((label) => perhapsAnothers.test(label));
}
