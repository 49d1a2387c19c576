import { pause } from "#common/pause.ts";
import type { AppReading } from "./page/connect-app.ts";

type ReadApp = () => Promise<AppReading | null>;

const openApps = new Map<string, ReadApp>();
const openingMs = 3000;

/** An app is on screen, and can be asked what it shows. Gives back what ends that. */
export function noteOpenApp(url: string, read: ReadApp): () => void {
  openApps.set(url, read);
  return () => {
    if (openApps.get(url) === read) openApps.delete(url);
  };
}

export function isAppOpen(url: string): boolean {
  return openApps.has(url);
}

/** What an app shows, as soon as it is there. Null where it doesn't open. */
export async function readOpenApp(url: string): Promise<AppReading | null> {
  const end = performance.now() + openingMs;
  for (;;) {
    const reading = await openApps.get(url)?.();
    if (reading) return reading;
    if (performance.now() > end) return null;
    await pause(50);
  }
}
