// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { storedOwnersKeys, takeOwnersNews } from "#platform/storage/owners-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { securityShield } from "../studio/security/security-shield.ts";
import { folderOfApp, noteFolderOfApp } from "./app-folders.ts";

it("brings back the app of the project on screen, though another one has had its port since", async () => {
  const turnTo = (name: string) => projectHub.upsertProjectFromIdentityLock({ companyName: name, projectName: name, projectPath: `/${name}` });
  // Oak comes last, so the port alone now stands for /oak, while the entry for port and folder
  // still has /tea.
  for (const name of ["tea", "oak"]) noteFolderOfApp("http://localhost:5173/", `/${name}`);
  await turnTo("tea");
  expect(folderOfApp("http://localhost:5173/menu")).toBe("/tea");
  // Garden was never shown at this port, so the answer falls back to the last folder there.
  await turnTo("garden");
  expect(folderOfApp("http://localhost:5173/")).toBe("/oak");
  // Not a local address, so it has no port to look up.
  expect(folderOfApp("https://tea.test/")).toBe("");
});

it("knows in the owner's other browser whose app it was, and what he has dismissed about it", async () => {
  noteFolderOfApp("http://localhost:4000/", "/tea");
  securityShield.turnTo("/tea");
  const [finding] = securityShield.ingestFileScan("a.ts", `const key = "ghp_${"a1".repeat(12)}";`);
  securityShield.dismissFinding(finding?.id ?? "");
  // Gathered before the storage is emptied: these texts are all that the other browser gets.
  const texts = Object.fromEntries(storedOwnersKeys().map((key) => [key, localStorage.getItem(key) ?? "{}"]));
  localStorage.clear();
  // Clearing the storage isn't enough, as loaded modules keep their state in memory. The imports
  // below must come after the news is taken, so that the fresh modules start with it.
  vi.resetModules();
  takeOwnersNews({ texts });
  expect((await import("./app-folders.ts")).folderOfApp("http://localhost:4000/")).toBe("/tea");
  expect((await import("../studio/security/security-shield.ts")).securityShield.dismissedIn("/tea")).toHaveLength(1);
});
