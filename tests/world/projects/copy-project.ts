import { execFileSync } from "node:child_process";
import { cpSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { createServer } from "vite";
import type { RunningServer } from "../serve.ts";

const pathOf = (name: string) => fileURLToPath(new URL(name, import.meta.url));

/**
 * Makes a git repository of one of the projects beside this file in a new folder, and gives back that folder.
 * "router-shop" runs there, with the studio's own packages: `npm run dev`, or `serveShop`.
 */
export function copyProject(name: "tea-shop" | "router-shop" | "next-shop" | "plain-tools", folder: string, ignored: readonly string[] = []): string {
  cpSync(pathOf(`./${name}`), folder, { recursive: true });
  if (name === "router-shop") symlinkSync(pathOf("../../../node_modules"), join(folder, "node_modules"), "junction");
  writeFileSync(join(folder, ".gitignore"), ["node_modules", ".vite", ...ignored, ""].join("\n"));
  const git = (...args: string[]) => execFileSync("git", ["-c", "user.name=Owner", "-c", "user.email=owner@tea.test", ...args], { cwd: folder });
  git("init", "--quiet", "--initial-branch=main");
  git("add", ".");
  git("commit", "--quiet", "-m", "As it began");
  return folder;
}

/** The running "router-shop" of a folder, which shows each change at once. */
export async function serveShop(folder: string): Promise<RunningServer> {
  const server = await createServer({ root: folder, configFile: join(folder, "vite.config.ts"), server: { port: 0 }, logLevel: "error" });
  await server.listen();
  const address = server.httpServer?.address();
  return { port: typeof address === "object" && address ? address.port : 0, close: () => server.close() };
}
