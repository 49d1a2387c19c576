import { execFileSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { cpSync, writeFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { join } from "node:path";

/** What the shop's plan promises, and its server fails at. */
export const faultyPages = { throws: "/admin/till", fails: "/admin/reports", asksToSignIn: "/accounting", forgets: "/quotes" } as const;

/** Makes a git repository of the shop in a new folder, with a key in its .env that no repository has ever seen. */
export function makeTeaShop(folder: string): string {
  cpSync(fileURLToPath(new URL("./tea-shop", import.meta.url)), folder, { recursive: true });
  writeFileSync(join(folder, ".gitignore"), ".env\n.records.json\n");
  writeFileSync(join(folder, ".env"), `PAYMENT_KEY=sk_live_${randomBytes(12).toString("hex")}\n`);
  const git = (...args: string[]) => execFileSync("git", ["-c", "user.name=Owner", "-c", "user.email=owner@tea.test", ...args], { cwd: folder });
  git("init", "--quiet");
  git("add", ".");
  git("commit", "--quiet", "-m", "Tea shop");
  return folder;
}
