import { randomBytes } from "node:crypto";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { copyProject } from "./copy-project.ts";

/** What the shop's plan promises, and its server fails at. */
export const faultyPages = { throws: "/admin/till", fails: "/admin/reports", asksToSignIn: "/accounting", forgets: "/quotes" } as const;

/** Makes a git repository of the shop in a new folder, with a key in its .env that no repository has ever seen. */
export function makeTeaShop(folder: string): string {
  copyProject("tea-shop", folder, [".env", ".records.json"]);
  writeFileSync(join(folder, ".env"), `PAYMENT_KEY=sk_live_${randomBytes(12).toString("hex")}\n`);
  return folder;
}
