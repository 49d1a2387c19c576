import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { builtInSystemPlaybooks } from "./built-in-system-playbooks.ts";
import { systemPlaybookSchema, type SystemPlaybook } from "./system-playbook.ts";

const mostDelivered = 12;
const workstationDelivery = 20;
const longestPattern = 300;
/** A repeated group that repeats something itself can keep the window busy for minutes. */
const repeatedGroup = /(?<!\\)\)(?:[*+]|\{\d)/;

/** The delivered playbooks by id, the oldest first. They are never stored. */
const systemPlaybookRegistry = new Map<string, SystemPlaybook>();
const compiledPatterns = new Map<string, RegExp[]>();
let isWorkstation = false;

// Older versions kept them in the page's store.
keyValueStore.remove("vyra_hive_system_playbooks_v1");

/** Takes over delivered playbooks, as they come; gives the number that were usable. */
export function ingestSystemPlaybooks(delivered: unknown): number {
  const accepted = (Array.isArray(delivered) ? delivered : []).flatMap((entry) => {
    const playbook = systemPlaybookSchema.safeParse(entry);
    return playbook.success ? [playbook.data] : [];
  });
  if (accepted.length >= workstationDelivery) isWorkstation = true;
  for (const playbook of accepted) systemPlaybookRegistry.set(playbook.playbookId, playbook);
  if (!isWorkstation) {
    const tooMany = Math.max(0, systemPlaybookRegistry.size - mostDelivered);
    for (const id of [...systemPlaybookRegistry.keys()].slice(0, tooMany)) systemPlaybookRegistry.delete(id);
  }
  return accepted.length;
}

/** On the owner's workstation all playbooks are at hand, so none are fetched for a prompt. */
export function isOwnerWorkstation(): boolean {
  return isWorkstation;
}

/** The built-in playbooks and the delivered ones; a delivered one takes the place of its namesake. */
export function listSystemPlaybooks(): SystemPlaybook[] {
  const builtIn = builtInSystemPlaybooks.map((playbook) => [playbook.playbookId, playbook] as const);
  return [...new Map([...builtIn, ...systemPlaybookRegistry]).values()];
}

export function getIntentRegexes({ playbookId, version, intentRegexSources }: SystemPlaybook): RegExp[] {
  const key = `${playbookId}@${version}`;
  const patterns = compiledPatterns.get(key) ?? intentRegexSources.flatMap(compile);
  compiledPatterns.set(key, patterns);
  return patterns;
}

function compile(source: string): RegExp[] {
  if (source.length > longestPattern || repeatedGroup.test(source)) return [];
  try {
    return [new RegExp(source, "i")];
  } catch {
    return [];
  }
}
