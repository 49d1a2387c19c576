// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { interruptsWork } from "./interrupts-work.ts";

it("reads 200 kB of hostile text quickly", () => {
  for (const piece of [" ", "\n", "no, ", "stop ", "wait ", "don't ", "a b "]) {
    const text = `stop ${piece.repeat(200_000 / piece.length)}`;
    expect(isQuick(() => interruptsWork(text)), JSON.stringify(piece)).toBe(true);
  }
});
