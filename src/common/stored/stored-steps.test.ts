/*
 * Builds a schema from two steps for a bot and checks their order, a second reading, a failing
 * step and input that is no object.
 */
import { expect, it } from "vitest";
import { z } from "zod";
import { upToDate } from "./stored-steps.ts";

it("brings what is read up to date by number, as often as it is read, and names the step that fails", () => {
  // Number 10 needs the temper that number 2 makes: in the order written, mood would be
  // "undefined!".
  const schema = upToDate({
    "bots/10": (bot) => ({ mood: `${String(bot["temper"])}!`, ...bot }),
    "bots/2": ({ humour, ...bot }) => (humour ? { temper: (humour as string).toUpperCase(), ...bot } : bot),
  }, z.object({ temper: z.string(), mood: z.string() }));
  const read = schema.parse({ humour: "dry" });
  expect(read).toEqual({ temper: "DRY", mood: "DRY!" });
  expect(schema.parse(read)).toEqual(read);
  // A number has no toUpperCase, so the step throws, which becomes an issue.
  expect(schema.safeParse({ humour: 7 }).error?.issues[0]?.message).toMatch(/^The step "bots\/2" failed/);
  expect(schema.safeParse(["dry"]).success).toBe(false);
});
