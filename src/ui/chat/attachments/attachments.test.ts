/*
 * Pins down where a sent file is read from, what is stored as a voice reference, and how sizes are
 * written.
 */
import { expect, it } from "vitest";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { attachmentSource } from "./attachment-source.ts";
import { formatBytes } from "./format-bytes.ts";
import { voiceReferenceOf } from "./voice-reference.ts";

/**
 * Has neither an address nor text, so each case adds just what it is about.
 */
const clip: ChatAttachment = { id: "a", name: "a.mp3", mimeType: "audio/mpeg", kind: "audio", sizeBytes: 1 };

it("finds what is left of a sent file after a reload", () => {
  expect(attachmentSource({ ...clip, dataUrl: "blob:http://a/1", mediaUrl: "/stored" })).toBe("/stored");
  expect(attachmentSource({ ...clip, dataUrl: "data:audio/mpeg,a", mediaUrl: "/stored" })).toBe("data:audio/mpeg,a");
  // Text can be rebuilt from its words, with the percent sign escaped as %25. The audio clip in
  // the next case has words too, but they can't bring back its sound.
  expect(attachmentSource({ ...clip, kind: "text", extractedText: "50 %" })).toBe("data:text/plain;charset=utf-8,50%20%25");
  expect(attachmentSource({ ...clip, extractedText: "Hello" })).toBeNull();
});

it("keeps a long clip's address in place of the clip", () => {
  // Too long to be stored itself, so the stored address takes its place; without one there is no
  // reference at all.
  const long = `data:audio/mpeg,${"a".repeat(200_000)}`;
  expect(voiceReferenceOf({ ...clip, dataUrl: "data:,a", extractedText: "b".repeat(500) }))
    .toEqual({ f5ttsRefAudioUrl: "data:,a", f5ttsRefText: "b".repeat(280) });
  expect(voiceReferenceOf({ ...clip, dataUrl: long, mediaUrl: "/stored" })).toEqual({ f5ttsRefAudioUrl: "/stored", f5ttsRefText: "" });
  expect([voiceReferenceOf({ ...clip, dataUrl: long }), voiceReferenceOf(clip)]).toEqual([null, null]);
});

// 999,600 bytes would round to 1000 KB, so they move up to 1 MB. Units count in thousands, which
// makes 3,221,225,472 bytes 3.2 GB.
it.each([[0, "1 KB"], [9_440, "9.4 KB"], [999_600, "1 MB"], [3_221_225_472, "3.2 GB"], [45_000_000, "45 MB"]])("writes %d bytes as %s", (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});
