/**
 * A call that the host makes for the page. What a call or an answer says of itself travels in one
 * header of ours, so that its body is streamed as it is and no foreign header acts on the studio's origin.
 */
export const outsideFetchPath = "/api/outside-fetch";
export const outsideHeader = "x-daravor-outside";
/** The host's own answer when it has reached nobody there: it may later. */
export const outOfReachStatus = 504;

export interface OutsideCall {
  address: string;
  method: string;
  headers: Record<string, string>;
  /** The owner gave this address in the settings, so it may lie on this machine or in the local network. */
  isOwnersAddress: boolean;
}

export interface OutsideAnswer {
  status: number;
  statusText: string;
  headers: Record<string, string>;
}

export function writeOutsideHeader(content: OutsideCall | OutsideAnswer): string {
  return encodeURIComponent(JSON.stringify(content));
}

/** Null for what isn't such a header. */
export function readOutsideHeader(text: unknown): unknown {
  try {
    return JSON.parse(decodeURIComponent(String(text)));
  } catch {
    return null;
  }
}

/** No header can hold "sk-••••", as some copy their key. That is for the service to refuse, and no lost connection. */
export function sendableHeaders(headers: Record<string, string> = {}): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name, value.trim().replace(/[^ -ÿ]+/gu, encodeURIComponent)]));
}
