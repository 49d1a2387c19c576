import { isRecord } from "#common/is-record.ts";

/** Secrets by the place of their field, such as "providers.claude.apiKey". */
export type Secrets = Readonly<Record<string, string>>;

const secretName = /(apiKey|token|secret|password)$/i;

/** A copy of the settings whose secrets are what `replace` makes of them. */
export function replaceSecrets<Settings extends object>(
  settings: Settings,
  replace: (place: string, secret: string) => string,
  path = "",
): Settings {
  const fields = Object.entries(settings).map(([name, value]) => {
    const place = path + name;
    if (typeof value === "string" && secretName.test(name)) return [name, replace(place, value)];
    return [name, isRecord(value) ? replaceSecrets(value, replace, `${place}.`) : value];
  });
  return Object.fromEntries(fields) as Settings;
}

/** For everything that leaves the studio's memory: the store, a backup, a report. */
export function withoutSecrets<Settings extends object>(settings: Settings): Settings {
  return replaceSecrets(settings, () => "");
}

export function secretsIn(settings: object): Secrets {
  const found: Record<string, string> = {};
  replaceSecrets(settings, (place, secret) => {
    if (secret) found[place] = secret;
    return secret;
  });
  return found;
}

/** What has to change in the one to get the other; "" takes a secret away. */
export function changedSecrets(before: Secrets, after: Secrets): Secrets {
  const places = Object.keys({ ...before, ...after }).filter((place) => before[place] !== after[place]);
  return Object.fromEntries(places.map((place) => [place, after[place] ?? ""]));
}
