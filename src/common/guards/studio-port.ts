/** Where the studio runs when its owner has chosen another port than the usual one. */
let studioPort = "";

export function protectStudioPort(port: string): void {
  studioPort = port;
}

export function isStudioPort(port: string): boolean {
  return port !== "" && port === studioPort;
}
