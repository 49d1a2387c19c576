import { z } from "zod";
import { entriesByName } from "#common/stored/entries.ts";
import { StoredText } from "#platform/storage/stored-text.ts";
import { normalizeSitePlaybook } from "./playbook-normalizer.ts";
import { isNoiseStep, isWholeWay } from "./playbook-steps.ts";
import type { PlaybookStep, SitePlaybook } from "./playbook-types.ts";
import { isReadablePlaybook, isWholePlaybook, type ReadablePlaybook } from "./stored-playbook.ts";
import { companyAtWork, otherCompanyOf } from "./whose-way.ts";

/** By hash, in the order in which they were learned. */
export type SitePlaybookStore = Map<string, SitePlaybook>;

/** What earlier versions took for a workflow. */
const junk = /\/settings\/export|getjobber\.com\/messages|\b404\b|read_page|www\.getjobber\.com\/?$/im;
const comparedFields = ["exactText", "ariaName", "cssSelector", "targetUrlPattern", "key", "description", "valuePlaceholder"] as const;

const stored = new StoredText("vyra_browser_macro_cache_v2", entriesByName(z.custom<ReadablePlaybook>(isReadablePlaybook)));
let read: unknown;
let entries: readonly (readonly [hash: string, entry: ReadablePlaybook])[] = [];
let domains: ReadonlySet<string> = new Set();
let playbooks: readonly SitePlaybook[] | null = null;

/**
 * Those of some sites. A step looks them up several times among a thousand, so no others are cleaned. Apps under development
 * take turns at "localhost:3000": what was learned there for another company is about another app.
 */
export function listPlaybooksOf(isWanted: (domain: string) => boolean): SitePlaybook[] {
  reread();
  const wanted = new Set([...domains].filter(isWanted));
  return cleanEntries(entries.filter(([, entry]) => wanted.has(entry.domain) && !(entry.localOnly && otherCompanyOf(entry))));
}

/** Every playbook, for who only reads them. */
export function listStoredPlaybooks(): readonly SitePlaybook[] {
  reread();
  if (playbooks) return playbooks;
  playbooks = cleanEntries(entries);
  const isClean = playbooks.length === entries.length && playbooks.every((playbook, index) => playbook === entries[index]?.[1]);
  if (!isClean) saveSitePlaybookStore(byHash(playbooks));
  return playbooks;
}

function reread(): void {
  stored.reread();
  if (stored.value === read) return;
  read = stored.value;
  entries = Object.entries(stored.value ?? {});
  domains = new Set(entries.map(([, entry]) => entry.domain));
  playbooks = null;
}

/** The caller's own copy. He may change the playbooks in it, but replaces their steps. */
export function loadSitePlaybookStore(): SitePlaybookStore {
  return byHash(listStoredPlaybooks().map((playbook) => ({ ...playbook })));
}

/** A full store keeps what it holds. */
export function saveSitePlaybookStore(store: SitePlaybookStore): void {
  stored.write(Object.fromEntries(store));
}

/** Keeps a way that was gone here. Those of others come in by `addSharedPlaybooks`. */
export function upsertSitePlaybook(given: Partial<SitePlaybook>): SitePlaybook {
  const playbook = normalizeSitePlaybook({ learnedFor: companyAtWork(), ...given });
  saveSitePlaybookStore(loadSitePlaybookStore().set(playbook.playbookHash, playbook));
  return playbook;
}

/** Also what this version can't read. */
export function forgetSitePlaybooks(): void {
  stored.remove();
}

function byHash(list: readonly SitePlaybook[]): SitePlaybookStore {
  return new Map(list.map((playbook) => [playbook.playbookHash, playbook]));
}

/** A step looks the same ones up several times. */
const cleaned = new WeakMap<ReadablePlaybook, SitePlaybook | null>();

function cleanEntries(given: typeof entries): SitePlaybook[] {
  return given.flatMap(([hash, entry]) => {
    if (!cleaned.has(entry)) cleaned.set(entry, cleanEntry(hash, entry));
    return cleaned.get(entry) ?? [];
  });
}

/** The same object when there is nothing to clean; null for what is no way to anywhere, or only half of one. */
function cleanEntry(hash: string, entry: ReadablePlaybook): SitePlaybook | null {
  const isWhole = isWholePlaybook(entry) && entry.playbookHash === hash;
  const playbook = isWhole ? entry : { ...normalizeSitePlaybook(entry), ...(entry.isBorrowed === true && { isBorrowed: true }) };
  const { domain, urlPathPattern, intentSummary, stepsJson } = playbook;
  const isHalf = stepsJson.length < entry.stepsJson.length || !isWholeWay(stepsJson);
  if (isHalf || junk.test(`${intentSummary}\n${urlPathPattern}`)) return null;
  if (domain.includes("getjobber.com") && /^\/messages(?:\/|$)/.test(urlPathPattern)) return null;

  // One look at all steps, for hardly any playbook has such.
  const mayHaveJunk = junk.test(stepsJson.map(junkFields).join("\n"));
  const steps = stepsJson.filter((step) => !isNoiseStep(step) && !(mayHaveJunk && junk.test(junkFields(step))));
  const kept = steps.filter((step, index) => !isRepeated(step, steps[index - 1]));
  if (kept.length === 0) return null;
  // Who repairs a playbook stores it under the key that it had.
  return isWhole && kept.length === stepsJson.length ? playbook : { ...playbook, stepsJson: kept, playbookHash: hash };
}

function junkFields({ description, cssSelector }: PlaybookStep): string {
  return `${description}\n${cssSelector}`;
}

function isRepeated(step: PlaybookStep, before: PlaybookStep | undefined): boolean {
  return step.action === before?.action
    && comparedFields.every((field) => (step[field] ?? "").toLowerCase() === (before[field] ?? "").toLowerCase());
}
