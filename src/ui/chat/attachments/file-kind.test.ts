/*
 * Checks that a file's kind is found by type or by ending, in either case of letters, and that a
 * type which doesn't fit the kind is replaced.
 */
import { expect, it } from "vitest";
import { kindOfFile } from "./file-kind.ts";

it.each([
  ["photo.JPEG", "", "image", "image/png"],
  ["photo", "image/webp", "image", "image/webp"],
  // Windows doesn't know what iPhones take.
  ["IMG_0042.HEIC", "", "image", "image/png"],
  ["talk.opus", "application/x-unknown", "audio", "audio/mpeg"],
  ["film.mkv", "", "video", "video/mp4"],
  ["paper.PDF", "", "pdf", "application/pdf"],
  ["NOTES.TXT", "", "text", "application/octet-stream"],
])("takes %s of type %j for %s", (name, type, kind, mimeType) => {
  expect(kindOfFile({ name, type })).toEqual({ kind, mimeType });
});
