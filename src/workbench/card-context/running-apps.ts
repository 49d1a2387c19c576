const addresses = new Map<string, string>();

/** `url` is "" for an app that has ended. */
export function noteRunningApp(folder: string, url: string): void {
  if (url) addresses.set(folder, url);
  else addresses.delete(folder);
}

/** Where the app of a project's folder runs before the owner's eyes, "" where it doesn't. */
export function runningAppOf(folder = ""): string {
  return addresses.get(folder) ?? "";
}
