import type { SlopsquattingReport } from "#common/operations/studio-operations.ts";
import { listRepoFiles } from "../coder/repo-files.ts";
import { readIfPossible } from "../projects/project-files.ts";

const registry = "https://registry.npmjs.org/";
const longestAskMs = 5000;
const mostAsked = 60;
const letters = "abcdefghijklmnopqrstuvwxyz0123456789-._";
/** Too many real names are one letter apart from each other. */
const shortestCompared = 5;
/** A package with so many releases that are older than this is no trap: it would have been found out. One that was soon left to itself may still become one. */
const longestTrapMs = 365 * 24 * 60 * 60_000;
const fewestOldReleases = 5;

/** Packages that only resemble known ones, or that nobody has published: their names were mistyped or made up. */
export async function findLookAlikePackages(folder: string, isOnline: boolean): Promise<SlopsquattingReport> {
  const isOwn = await findOwnPackages(folder);
  const names = dependenciesOf(readIfPossible(folder, "package.json")).filter((name) => !isOwn(name));
  const { npmHighImpact } = await import("npm-high-impact");
  const known = new Set(npmHighImpact);
  const unknown = names.filter((name) => !known.has(name));
  const lookAlikes = new Map(unknown.flatMap((name) => {
    const meant = neighbour(name, known);
    return meant ? [[name, meant] as const] : [];
  }));
  const toAsk = isOnline ? [...new Set([...lookAlikes.keys(), ...unknown])].slice(0, mostAsked) : [];
  const asked = new Map(await Promise.all(toAsk.map(async (name) => [name, await askRegistry(name, lookAlikes.has(name))] as const)));
  const findings = unknown.flatMap((packageName) => {
    const [meant, answer] = [lookAlikes.get(packageName), asked.get(packageName)];
    const detail = answer === "missing" ? `No package "${packageName}" is published. Whoever publishes one gets to run code here.`
      : meant && answer !== "established" ? `"${packageName}" is one letter away from the well-known package "${meant}".` : "";
    return detail ? [{ packageName, severity: "critical" as const, detail }] : [];
  });
  return {
    ok: true, scannedAt: Date.now(), packagesChecked: names.length, criticalCount: findings.length, warningCount: 0,
    blockedForDeploy: findings.length > 0, offlineDegraded: !isOnline || [...asked.values()].includes(undefined), findings,
  };
}

/** Those that the project holds itself, and scopes that a registry of the owner's has. */
async function findOwnPackages(folder: string): Promise<(name: string) => boolean> {
  const manifests = (await listRepoFiles(folder)).filter((file) => file.endsWith("/package.json"));
  const held = new Set(manifests.map((file) => /"name"\s*:\s*"([^"]+)"/.exec(readIfPossible(folder, file))?.[1]));
  const scopes = readIfPossible(folder, ".npmrc").match(/^@[^:\s]+(?=:registry\s*=(?!.*registry\.npmjs\.org))/gm) ?? [];
  return (name) => held.has(name) || scopes.some((scope) => name.startsWith(`${scope}/`));
}

function dependenciesOf(manifest: string): string[] {
  try {
    const { dependencies, devDependencies, optionalDependencies } = JSON.parse(manifest) as Record<string, Record<string, string> | undefined>;
    const entries = Object.entries({ ...dependencies, ...devDependencies, ...optionalDependencies });
    // Others come from the project itself or from elsewhere: "workspace:*", "owner/repository".
    return entries.filter(([, version]) => /^(?:[\^~>=<*\d]|[\w.-]*$)/.test(version)).map(([name]) => name);
  } catch {
    return [];
  }
}

/** A known name with one letter more, less, changed or swapped. Nobody else can publish in a scope such as "@tea". */
function neighbour(name: string, known: ReadonlySet<string>): string | undefined {
  if (name.length < shortestCompared || name.startsWith("@")) return undefined;
  for (let at = 0; at <= name.length; at += 1) {
    const [head, tail] = [name.slice(0, at), name.slice(at)];
    const candidates = [
      head + tail.slice(1),
      tail.length > 1 ? `${head}${tail[1]}${tail[0]}${tail.slice(2)}` : "",
      ...Array.from(letters, (letter) => [head + letter + tail, head + letter + tail.slice(1)]).flat(),
    ];
    const found = candidates.find((candidate) => candidate !== name && known.has(candidate));
    if (found) return found;
  }
  return undefined;
}

/** Undefined when the registry gives no answer. Only a look-alike's age matters. */
async function askRegistry(name: string, isLookAlike: boolean): Promise<"missing" | "doubtful" | "established" | undefined> {
  const request = { method: isLookAlike ? "GET" : "HEAD", signal: AbortSignal.timeout(longestAskMs) };
  const answer = await fetch(registry + name.replace("/", "%2F"), request).catch(() => null);
  if (answer?.status === 404) return "missing";
  if (!answer?.ok) return undefined;
  if (!isLookAlike) return "established";
  const { time } = Object(await answer.json().catch(() => null));
  const old = Object.entries(Object(time)).filter(([version, at]) => /^\d/.test(version) && Date.now() - Date.parse(String(at)) > longestTrapMs);
  return old.length >= fewestOldReleases ? "established" : "doubtful";
}
