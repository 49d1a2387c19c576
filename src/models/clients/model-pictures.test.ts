// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from "vitest";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { preparePictures } from "./model-pictures.ts";

// The stubbed fetch would otherwise stay in place for whatever runs after it.
afterEach(() => vi.unstubAllGlobals());

it("reads stored pictures from the studio alone, names their true type, and says which can't be seen", async () => {
  // Each call builds a new Response, since a body can be read only once. The blob has no type, so
  // image/jpeg can come only from the bytes: ff d8 ff e0 is "/9j/4A==" in base64.
  const load = vi.fn(async (_address: string) => new Response(new Blob([Uint8Array.from([0xff, 0xd8, 0xff, 0xe0])])));
  vi.stubGlobal("fetch", load);
  const stored = "/api/bridge/media?path=%2Fa.png";
  // In order: a JPEG that calls itself PNG, a stored picture, a foreign host with a matching path,
  // a bridge address with `url` instead of `path`, and a type outside the usual ones, which has to
  // be redrawn and fails here.
  const sources: Partial<ChatAttachment>[] = [
    { dataUrl: "data:image/png;base64,/9j/4AAQ" },
    { dataUrl: stored, mediaUrl: stored },
    { dataUrl: "https://evil.test/api/bridge/media?path=a.png" },
    { mediaUrl: "/api/bridge/media?url=https%3A%2F%2Fevil.test" },
    { dataUrl: "data:image/heic;base64,AAAA" },
  ];
  const attachments = sources.map((source): ChatAttachment => ({ id: "a", name: "a.png", mimeType: "image/png", kind: "image", sizeBytes: 1, ...source }));
  const [message] = await preparePictures([{ id: "m", role: "user", content: "", timestamp: 0, attachments }]);
  const unseen = [undefined, "a.png (it can't be read, so you don't see it)"];
  expect(message?.attachments?.map(({ dataUrl, name }) => [dataUrl, name])).toEqual([
    ["data:image/jpeg;base64,/9j/4AAQ", "a.png"], ["data:image/jpeg;base64,/9j/4A==", "a.png"], unseen, unseen, unseen,
  ]);
  // One call in all: the refused addresses were turned down before any request went out.
  expect(load.mock.calls).toEqual([[stored]]);
});
