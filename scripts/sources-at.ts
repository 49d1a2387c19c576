import { execFileSync } from "node:child_process";

/**
 * When the sources were changed last, for `import.meta.env.SOURCES_AT`: two computers that have built the same say the same. Whoever builds them
 * outside of their repository has to tell it.
 */
export function sourcesAt(): Record<string, string> {
  return { "import.meta.env.SOURCES_AT": JSON.stringify(process.env["SOURCES_AT"] ?? timeOfCommit()) };
}

function timeOfCommit(): string {
  try {
    return `${execFileSync("git", ["log", "--max-count=1", "--format=%ct"], { encoding: "utf8", stdio: ["ignore", "pipe", "ignore"] }).trim()}000`;
  } catch {
    return String(Date.now());
  }
}
