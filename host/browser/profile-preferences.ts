import { mkdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { writeFileAtomically } from "../data/atomic-file.ts";

type Preferences = Record<string, Record<string, unknown> | undefined>;

const never = 2;
/** Else a page could tell any server something by a name that the browser looks up ahead: no request leaves, so nobody could hold it. */
const callsNobodyAhead = { net: { network_prediction_options: never } };
/** The browser writes down in the clear what is typed into forms, and it may be a key or a one-time code. */
const remembersNoForms = { autofill: { profile_enabled: false, credit_card_enabled: false } };
const forOtherSites = 1;
/** Else a page could have another site do something in the owner's name by a mere address. Many browsers keep them back from the start, so what pages embed does without. */
const sendsNoCookiesToOthers = { profile: { cookie_controls_mode: forOtherSites } };
const asLeft = 1;
/** Else the owner is signed out of most sites as soon as the last page closes, and a reload of the studio closes all. */
const keepsSessionCookies = { session: { restore_on_startup: asLeft } };

/** To be called before its browser starts. */
export async function setPreferences(profileFolder: string, { isHeaded = false }: { isHeaded?: boolean | undefined }): Promise<void> {
  const folder = join(profileFolder, "Default");
  const path = join(folder, "Preferences");
  const preferences = await readPreferences(path);
  // In his own windows, the owner may want to be helped with forms.
  const wanted: Preferences = { ...callsNobodyAhead, ...keepsSessionCookies, ...(isHeaded ? {} : { ...remembersNoForms, ...sendsNoCookiesToOthers }) };
  const changed = Object.entries(wanted).map(([name, settings]) => [name, { ...preferences[name], ...settings }]);
  const complete = { ...preferences, ...Object.fromEntries(changed) as Preferences };
  if (isDeepStrictEqual(complete, preferences)) return;
  await mkdir(folder, { recursive: true, mode: 0o700 });
  writeFileAtomically(path, JSON.stringify(complete), 0o600);
}

async function readPreferences(path: string): Promise<Preferences> {
  try {
    return JSON.parse(await readFile(path, "utf8")) as Preferences;
  } catch {
    // A new profile has none, and with a broken file the browser begins anew as well.
    return {};
  }
}
