/*
 * Runs stripThinkBlocks over closed and unclosed blocks, and over tags that are only spoken of:
 * those stay where quotation marks touch them on both sides or a code fence is still open before
 * them.
 */
import { expect, it } from "vitest";
import { stripThinkBlocks } from "./tagged-blocks.ts";

it.each([
  ["<think>Hm</think>Yes", "Yes"],
  ["Yes<think>Or no", "Yes"],
  ["<think>`<analysis>` or not</think>Yes", "Yes"],
  ["The prompt opens `<analysis>` and never closes it.", "The prompt opens `<analysis>` and never closes it."],
  ['Between "<think>" and "</think>" stands nothing.<think>Right', 'Between "<think>" and "</think>" stands nothing.'],
  ["It shows:\n```xml\n<analysis>\n```\nClose it.<think>Done", "It shows:\n```xml\n<analysis>\n```\nClose it."],
])("leaves of %j what isn't thought", (text, said) => expect(stripThinkBlocks(text)).toBe(said));
