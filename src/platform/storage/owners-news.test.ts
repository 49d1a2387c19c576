// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { openDatabase } from "../../../host/data/database.ts";
import { ownersStoreFamily } from "../../../host/windows/owners-store.ts";
import { setShellBridge, type ShellBridge } from "../shell/shell-bridge.ts";
import { findOwnersNews, saveOwners } from "./owners-store.ts";

it("a browser that saves something of its own before it asks for what it has missed gets that all the same", async () => {
  const host = ownersStoreFamily(openDatabase(":memory:").database, { tell: () => {} })({} as never);
  await host.ownersStoreSave({ daravor_website_chat_v1: '{"greeting":"Hello"}' });
  setShellBridge(host as Partial<ShellBridge> as ShellBridge);
  localStorage.setItem("daravor_mission_v1", '{"cups":"blue"}');
  // Must leave the number under ownersNumberKey alone, which only takeAllNews writes. Had saving
  // moved it to the host's latest, the next question would start after the website chat.
  await saveOwners(["daravor_mission_v1"]);
  // No number is stored yet, so this asks since Number(null), which is 0.
  expect((await findOwnersNews())?.texts).toHaveProperty("daravor_website_chat_v1");
});
