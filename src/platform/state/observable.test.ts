/*
 * Takes one observable through a listener that throws, one that leaves during its own call, and
 * one function subscribed twice.
 */
import { expect, it, vi } from "vitest";
import { observable } from "./observable.ts";

it("tells every listener of a change once, though one fails and another leaves meanwhile", () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const count = observable<number>(0);
  const heard: string[] = [];
  count.subscribe(() => {
    throw new Error("broken listener");
  });
  const leave = count.subscribe((value) => {
    heard.push(`first ${value}`);
    leave();
  });
  const listener = (value: number) => heard.push(`twice ${value}`);
  const end = count.subscribe(listener);
  count.subscribe(listener);

  count.update((current) => current + 1);
  end();
  count.update(2);
  count.update(2);

  expect(heard).toEqual(["first 1", "twice 1", "twice 1", "twice 2"]);
  // The broken listener stays subscribed, so it is logged for 1 and for 2; the repeated 2 calls
  // nobody.
  expect(log).toHaveBeenCalledTimes(2);
});
