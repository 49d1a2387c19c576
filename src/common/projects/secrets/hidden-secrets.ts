import { isMadeUp } from "../../vault/password-shapes.ts";
import { secretNamedBy } from "../../vault/secret-names.ts";
import { isEnvFile } from "../env-files.ts";
import { hideEnvSecrets, lostEnvSecrets, restoreEnvSecrets, secretsIn } from "../env-secrets.ts";
import { findSecrets, isSettingsFile } from "./secrets-in-file.ts";

/** Stands in place of each secret. */
export const hidden = "•••";
const sign = /•••\d*/g;

/** A project's file as a model may read it: where its passwords and keys stand, but none of them. `known` are secrets that also stand elsewhere. */
export function hideSecrets(path: string, text: string, known: readonly string[] = []): string {
  if (isEnvFile(path)) return hideEnvSecrets(text);
  const secrets = findSecrets(path, text, known);
  return secrets.length === 0 ? text : linesOf(text, secrets).map(({ shown }) => shown).join("\n");
}

/**
 * What a model has made of the file, with each secret back where its sign stands. Null for a sign that stands for none: a password never gets another
 * name, nor another server behind it.
 */
export function restoreSecrets(path: string, written: string, old: string, known: readonly string[] = []): string | null {
  if (isEnvFile(path)) return restoreEnvSecrets(written, old);
  if (!written.includes(hidden)) return written;
  const secrets = findSecrets(path, old, known);
  const lines = linesOf(old, secrets);
  const standing = new Map(lines.map((line) => [coreOf(line.shown), coreOf(line.old)]));
  const byPlace = secretsByPlace(lines);
  let isWhole = true;
  const restored = written.split("\n").map((line) => {
    const core = coreOf(line);
    if (!core.includes(hidden)) return line;
    const meant = standing.get(core) ?? withSecrets(core, byPlace) ?? findHidden(core, lines);
    // Many a program shows such dots itself.
    isWhole &&= meant !== undefined || (secrets.length === 0 && !(isSettingsFile(path) && secretNamedBy(core.split(hidden)[0] ?? "")));
    return meant === undefined ? line : line.replace(core, () => meant);
  });
  return isWhole ? restored.join("\n") : null;
}

/** The same of changes as git tells them. */
export function hideSecretsInDiff(diff: string): string {
  return diff.split(/^(?=diff --git )/m).map((part) => hideSecrets(/^diff --git .* "?b\/(.+?)"?$/m.exec(part)?.[1] ?? "", part)).join("");
}

/** The names of the secrets that nothing else keeps, and that the new text would lose. */
export function lostSecrets(path: string, written: string, old: string): string[] {
  return isEnvFile(path) ? lostEnvSecrets(written, old) : [];
}

export function secretValuesIn(path: string, text: string, known: readonly string[] = []): string[] {
  return isEnvFile(path) ? [...secretsIn(text).values()].flatMap((values) => [...values]) : findSecrets(path, text, known).map(({ start, end }) => text.slice(start, end));
}

interface Line {
  shown: string;
  /** With its secrets. */
  old: string;
  secrets: readonly string[];
}

/** Lines that would look alike get numbers. */
function linesOf(text: string, secrets: ReturnType<typeof findSecrets>): Line[] {
  let marked = "";
  let last = 0;
  for (const { start, end } of secrets) {
    marked += `${text.slice(last, start)}\0`;
    last = end;
  }
  const values = secrets.map(({ start, end }) => text.slice(start, end));
  let taken = 0;
  const lines = (marked + text.slice(last)).split("\n").map((line) => {
    const own = values.slice(taken, (taken += line.split("\0").length - 1));
    let next = 0;
    return { shown: line.replaceAll("\0", hidden), old: line.replaceAll("\0", () => own[next++] ?? ""), secrets: own };
  });
  const alike = new Map<string, Map<string, number>>();
  for (const { shown, old, secrets: own } of lines) {
    if (own.length === 0) continue;
    const known = alike.get(coreOf(shown)) ?? new Map<string, number>();
    alike.set(coreOf(shown), known.set(coreOf(old), known.get(coreOf(old)) ?? known.size + 1));
  }
  return lines.map((line) => {
    const ones = line.secrets.length > 0 ? alike.get(coreOf(line.shown)) : undefined;
    return ones && ones.size > 1 ? { ...line, shown: line.shown.replaceAll(hidden, `${hidden}${ones.get(coreOf(line.old))}`) } : line;
  });
}

/** What the sign at each place may stand for. */
function secretsByPlace(lines: readonly Line[]): Map<string, Set<string>> {
  const found = new Map<string, Set<string>>();
  for (const { shown, secrets } of lines) {
    const places = secrets.length > 0 ? placesIn(shown) : [];
    // Else the line has such dots itself.
    if (places.length === secrets.length) secrets.forEach((secret, index) => found.set(places[index] ?? "", (found.get(places[index] ?? "") ?? new Set()).add(secret)));
  }
  return found;
}

/** The line may say something else beside them. */
function withSecrets(core: string, byPlace: ReadonlyMap<string, ReadonlySet<string>>): string | undefined {
  const secrets = placesIn(core).map((place) => [...(byPlace.get(place) ?? [])]);
  return secrets.every(({ length }) => length === 1) ? core.replace(sign, () => secrets.shift()?.[0] ?? "") : undefined;
}

/** Each sign with the name before it and the server behind it. */
function placesIn(line: string): string[] {
  return Array.from(line.matchAll(sign), ({ index, 0: one }) => {
    const [name = ""] = /[\p{L}\p{N}_.-]+[^\p{L}\p{N}_]{0,12}$/u.exec(line.slice(Math.max(0, index - 100), index)) ?? [];
    const [server = ""] = /^@[^\s/"'`]+/.exec(line.slice(index + one.length)) ?? [];
    return `${name.replace(/\s/g, "") || line}${one}${server}`;
  });
}

/**
 * What a program has printed may hide more than the file itself does. Only a whole value: whether "t•••" is taken back would tell how the password
 * begins.
 */
function findHidden(core: string, lines: readonly Line[]): string | undefined {
  const [start = "", ...rest] = core.split(sign);
  const end = rest.at(-1) ?? "";
  if (!/(?:^|[\s"'`=:@/])$/.test(start) || !/^(?:$|[\s"'`@,;)])/.test(end)) return undefined;
  const found = new Set(lines.map(({ old }) => coreOf(old)).filter((old) => (
    old.length > start.length + end.length && old.startsWith(start) && old.endsWith(end) && isMadeUp(old.slice(start.length, old.length - end.length))
  )));
  return found.size === 1 ? [...found][0] : undefined;
}

/** A list may go on behind it, or stand deeper. */
function coreOf(line: string): string {
  return line.trim().replace(/[,;]$/, "");
}
