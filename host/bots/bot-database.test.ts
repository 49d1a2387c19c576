/*
 * Writes bot entries one after another to an in-memory database and checks what a read then gives
 * back.
 */
import { expect, test } from "vitest";
import type { BotDbChanges } from "#common/bots/bot-database.ts";
import { openDatabase } from "../data/database.ts";
import { botDatabaseOperations } from "./bot-database.ts";

const operations = botDatabaseOperations(openDatabase(":memory:").database);

/**
 * The time stands both in the record and beside it; the one beside it is what timeOf saves.
 */
const price = (updatedAt: number): Partial<BotDbChanges> => ({
  collections: {
    "shop::tea::prices::oolong": {
      workspaceId: "shop", botId: "tea", collectionName: "prices", id: "oolong", record: { updatedAt }, searchText: "", deleted: false,
      updatedAt, syncVersion: 1, dirty: true,
    },
  },
});
const privacy = (isLocalOnly: boolean) => ({ localOnlyPrivacyByKey: { "shop::tea": isLocalOnly } });

test("of two versions the newer one stays, and of what has no time the last", async () => {
  // price(1) comes after price(2) and must lose, while privacy(false) comes after privacy(true)
  // and must win.
  for (const data of [price(2), price(1), privacy(true), privacy(false), { lastCloudSyncByWorkspace: { shop: 5 } }]) {
    expect(await operations.writeLocalBotDb({ data })).toEqual({ ok: true });
  }
  expect(await operations.readLocalBotDb()).toEqual({
    ok: true, data: { version: 1, uiStates: {}, ...price(2), ...privacy(false), lastCloudSyncByWorkspace: { shop: 5 } },
  });
});
