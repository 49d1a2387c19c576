/*
 * Collects the names under which a prompt may mean a project: its company, its own name, its
 * folder and the host of its site, in several spellings. They end up in one list without doubles
 * that differ in case alone.
 */
import { siteNamed } from "#common/net/address.ts";
import { folderNameOf } from "../project-names.ts";
import type { ProjectRecord } from "../project-records.ts";

const productAliases = ["vyra bot", "vyra-bot", "daravor", "vyra bot studio", "vyrabotstudio"];
const productName = /\bvyra[\s_-]*bot\b/i;

type AliasedProject = Pick<ProjectRecord, "id" | "name" | "companyName" | "path" | "targetUrl">;

/** What the owner may call a project, the longest first. */
export function buildProjectAliases(project: AliasedProject): string[] {
  const names = [project.companyName ?? "", project.name, folderNameOf(project)].map((name) => name.trim());
  // "tea-shop" goes in as it is, as "tea shop" and as "teashop".
  const aliases = [...names, ...names.map(withoutFrame)].flatMap((name) => [name, name.replace(/[-_\s]+/g, " ").trim(), name.replace(/[-_\s]+/g, "")]);
  if (productName.test([project.id, ...names].join(" "))) aliases.push(...productAliases);
  aliases.push(...hostAliases(project.targetUrl));

  const byLowerCase = new Map<string, string>();
  for (const alias of aliases) {
    const key = alias.toLowerCase();
    // The first spelling stays, so the order of the pushes counts: the host label "teashop" is
    // dropped where "TeaShop" is already there. Names under three characters would fit too much.
    if (alias.length >= 3 && !byLowerCase.has(key)) byLowerCase.set(key, alias);
  }
  return [...byLowerCase.values()].toSorted((one, other) => other.length - one.length);
}

const legalForm = /,? (corp|gmbh|inc|llc|ltd|sarl|s\.?l)\.?$/i;

/** Nobody says "The Copper Kettle Ltd." */
export function withoutFrame(name: string): string {
  return name.replace(/^the /i, "").replace(legalForm, "");
}

/** "ltd" of "The Copper Kettle Ltd."; "" where a name has none. */
export function legalFormOf(name: string): string {
  return legalForm.exec(name)?.[1]?.toLowerCase() ?? "";
}

/** "acme.example" is called "acme" as well. */
function hostAliases(targetUrl: string): string[] {
  const host = /^https?:/i.test(targetUrl) ? siteNamed(targetUrl) : "";
  if (!host.includes(".") || host === "127.0.0.1") return [];
  const [label = ""] = host.split(".");
  // "portal.hopyard.test" gives "portal" as well, while a label under four letters is too short to
  // stand alone.
  return label.length >= 4 ? [host, label] : [host];
}
