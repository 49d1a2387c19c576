import { expect, it } from "vitest";
import { formatReviewerLabel } from "../review-labels.ts";
import type { ReviewGate } from "../review-types.ts";
import { parseReviewVerdict } from "./review-verdict.ts";

it.each<[answer: string, verdict: string, gate?: ReviewGate]>([
  ["Here is my review.\r\n**VERDICT: PASS**\r\nBeware of the race condition.", "approved"],
  ["## **VERDICT:** WARNINGS\nA blocker.", "warnings"],
  ["> **Verdict**: `Approved`\nBeware of the race condition.", "approved"],
  ["VERDICT: REJECTED", "critical"],
  ["1. **Final verdict** – Rejected", "critical"],
  ["## Verdict\n\nCRITICAL", "critical"],
  ["## Verdict\n\n- Critical: none\n- High: 1", "warnings"],
  ["[VERDICT: APPROVED]\nBeware of the race condition.", "approved"],
  ["VERDICT: APPROVED with changes\n- Mind the VAT", "warnings"],
  ["VERDICT: APPROVED with no concerns", "approved"],
  ["VERDICT: APPROVED with high confidence", "approved"],
  ["VERDICT: NOT APPROVED", "warnings"],
  ["VERDICT: APPROVED. The critical path is covered.", "approved"],
  ["VERDICT: NEEDS_FIX\nThe security of the login.", "critical"],
  ["VERDICT: NEEDS_FIX\nThe label is wrong.", "warnings"],
  ["1\n2\n3\n4\nVERDICT: APPROVED", "warnings"],
  ["A race condition loses orders. LGTM otherwise.", "critical"],
  ["I looked at it all. No critical issues were found.", "approved"],
  ["No blockers, the plan is solid.", "approved"],
  ["I found no SQL injection, race conditions, or data loss. The plan is solid.", "approved"],
  ["No blockers, but a race condition loses orders.", "critical"],
  ['<vyra_action>{"tool":"click"}</vyra_action>', "approved", "stuck_dom_rescue"],
  ["Try another page.", "warnings", "stuck_dom_rescue"],
  [" ", "warnings"],
])("%j: %s", (answer, verdict, gate) => expect(parseReviewVerdict(answer, gate).verdict).toBe(verdict));

it.each([
  [
    "VERDICT: WARNINGS\n| a | b |\n```diff\n- const id = order.id;\n```\n- Short\n- Add an **index** on `tenant_id`\n2) Lock   the row\n* [ ] Name the timeout\n- One more point",
    ["Add an index on tenant_id", "Lock the row", "Name the timeout"],
  ],
  ["# A long heading\n---\nThe plan forgets the refunds.\nToo bad.\nIt also forgets taxes.\nAnd much more.", ["The plan forgets the refunds.", "It also forgets taxes."]],
  ["## VERDICT: CRITICAL\n### Findings\n| Risk | Fix |\n|---|:--|\n| No lock on the row | **Lock** it |", ["No lock on the row: Lock it"]],
  [
    "VERDICT: WARNINGS\n### 1. No backup\nThe old site goes first.\n**Fix:** Keep both.\n**Issue 2: Paid twice**\nWhy: the button stays.\n### What is good\n- The order of the steps\n### Checked\n- [x] The texts are there",
    ["No backup", "Paid twice"],
  ],
  ["", ["Review completed with empty body."]],
])("the points of %j", (answer, points) => expect(parseReviewVerdict(answer).topBullets).toEqual(points));

it.each([
  ["gemini", "models/gemini-3.8-flash", "api", "Vyra Cloud • gemini-3.8-flash"],
  ["gemini_byok", "gemini-4-argon", "api", "Gemini BYOK • gemini-4-argon"],
  ["openai", "OpenAI/gpt-5.4", "api", "OpenAI/gpt-5.4"],
  ["claude", "claude-sonnet-4-6", "api", "claude/claude-sonnet-4-6"],
  ["chatgpt", "gpt", "web_ai", "CHATGPT Web"],
  ["claude", "Claude Web", "web_ai", "Claude Web"],
])("%s, %s, %s is called %s", (provider, model, source, label) => expect(formatReviewerLabel({ provider, model, source })).toBe(label));
