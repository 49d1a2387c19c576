import { mkdtempSync, readdirSync, rmSync, utimesSync } from "node:fs";
import type { IncomingMessage, ServerResponse } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { StepFrames } from "./step-frames.ts";

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "step-frames-"));
});

afterEach(() => rmSync(folder, { recursive: true }));

const step = (chatId: string, summary = "Clicked") => ({ chatId, webContentsId: 1, actionType: "click", summary, url: "http://shop.test/" });

test("a chat keeps its last pictures, and nothing else in the folder can be asked for", async () => {
  const frames = new StepFrames({ folder, listChatIds: () => [] });
  for (let index = 0; index < 63; index++) frames.keep(step("../a", String(index)), Buffer.from(`picture ${index}`));
  const kept = frames.list("../a");
  expect(kept.map(({ summary }) => summary)).toEqual(Array.from({ length: 60 }, (_, index) => String(index + 3)));
  const [chat = ""] = readdirSync(folder);
  expect(readdirSync(join(folder, chat))).toHaveLength(61);

  const ask = async (url: string) => {
    const end = vi.fn();
    await frames.sendPicture({ url } as IncomingMessage, { writeHead: () => ({ end }) } as unknown as ServerResponse);
    return String(end.mock.calls[0]?.[0]);
  };
  expect(await ask(kept[0]?.address ?? "")).toBe("picture 3");
  expect(await ask(`/step-frame?file=${chat}/frames.json`)).toBe("Not found");
  expect(await ask(`/step-frame?file=${chat}/../${chat}/${kept[0]?.id}.jpg`)).toBe("Not found");
});

test("deleted chats take their pictures along", () => {
  const options = { folder, listChatIds: () => ["kept"] };
  const frames = new StepFrames(options);
  for (const chatId of ["kept", "deleted"]) frames.keep(step(chatId), Buffer.from("x"));
  for (const name of readdirSync(folder)) utimesSync(join(folder, name), 0, 0);
  frames.keep(step("new"), Buffer.from("x"));
  const reopened = new StepFrames(options);
  expect(["kept", "deleted", "new"].map((chatId) => reopened.list(chatId).length)).toEqual([1, 0, 1]);
});
