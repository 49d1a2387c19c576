import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const longestName = 120;

/**
 * The name of an account's profile folder, which is made if need be. The account itself stands in a file there:
 * accounts that are written alike ("ana.b@tea.test", "ana-b@tea.test") must not share their sign-ins.
 */
export function claimProfileFolder(profilesFolder: string, accountEmail: string): string {
  const slug = accountEmail.replace(/[^a-z0-9]+/g, "_").slice(0, longestName) || "default";
  for (let copy = 1; ; copy++) {
    const name = copy === 1 ? slug : `${slug}_${copy}`;
    const folder = join(profilesFolder, name);
    const accountFile = join(folder, "account.txt");
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    try {
      writeFileSync(accountFile, accountEmail, { flag: "wx", mode: 0o600 });
      return name;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
      if (readFileSync(accountFile, "utf8") === accountEmail) return name;
    }
  }
}
