/*
 * Gives outlastHost work that recovers, work that never does, and work that is refused.
 */
import { expect, it, vi } from "vitest";
import { LostAnswerError } from "./shell-connection.ts";
import { outlastHost } from "./when-host-is-there.ts";

it("asks a host again that has stopped, but not for ever what it stops of each time", async () => {
  const lost = new LostAnswerError("The studio on this computer stopped before it answered.");
  // No shell is connected here, so nothing waits, and the class of the error alone decides whether
  // the work is done again.
  expect(await outlastHost(vi.fn().mockRejectedValueOnce(lost).mockResolvedValue("heard"))).toBe("heard");
  const deadly = vi.fn().mockRejectedValue(lost);
  await expect(outlastHost(deadly)).rejects.toBe(lost);
  expect(deadly).toHaveBeenCalledTimes(3);
  const refused = vi.fn().mockRejectedValue(new Error("No such model"));
  await expect(outlastHost(refused)).rejects.toThrow("No such model");
  expect(refused).toHaveBeenCalledOnce();
});
