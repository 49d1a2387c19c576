import { mkdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { writeFileAtomically } from "../data/atomic-file.ts";

interface Preferences {
  autofill?: Record<string, unknown>;
  [name: string]: unknown;
}

/**
 * Keeps a browser, before it starts, from remembering what is typed into forms: it writes that down in the clear, and
 * it may be a key or a one-time code.
 */
export async function turnOffFormHistory(profileFolder: string): Promise<void> {
  const folder = join(profileFolder, "Default");
  const path = join(folder, "Preferences");
  const preferences = await readPreferences(path);
  if (preferences.autofill?.["profile_enabled"] === false) return;
  const autofill = { ...preferences.autofill, profile_enabled: false, credit_card_enabled: false };
  await mkdir(folder, { recursive: true, mode: 0o700 });
  writeFileAtomically(path, JSON.stringify({ ...preferences, autofill }), 0o600);
}

async function readPreferences(path: string): Promise<Preferences> {
  try {
    return JSON.parse(await readFile(path, "utf8")) as Preferences;
  } catch {
    // A new profile has none, and with a broken file the browser begins anew as well.
    return {};
  }
}
