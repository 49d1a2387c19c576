import { pause } from "#common/pause.ts";
import type { AppReading } from "./page/connect-app.ts";

type ReadApp = () => Promise<AppReading | null>;

interface OpenApp {
  read: ReadApp;
  /** Not in a tab behind another one. */
  isInFront: () => boolean;
}

const openApps = new Map<string, OpenApp>();
const openingMs = 3000;

/** An app is open, and can be asked what it shows. Gives back what ends that. */
export function noteOpenApp(url: string, read: ReadApp, isInFront = () => true): () => void {
  const app = { read, isInFront };
  openApps.set(url, app);
  return () => {
    if (openApps.get(url) === app) openApps.delete(url);
  };
}

export function isAppInFront(url: string): boolean {
  return openApps.get(url)?.isInFront() === true;
}

/** What an app shows, as soon as it is there. Null where it doesn't open. */
export async function readOpenApp(url: string): Promise<AppReading | null> {
  const end = performance.now() + openingMs;
  for (;;) {
    const reading = await openApps.get(url)?.read();
    if (reading) return reading;
    if (performance.now() > end) return null;
    await pause(50);
  }
}
