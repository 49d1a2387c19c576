// Not built yet.
import type { HeadlessFields, HeadlessMethods } from "./headless-contract.ts";

export function createHeadlessFields(): HeadlessFields {
  return { lastHeadlessSnapshot: null };
}

export function makeHeadlessMethods(): HeadlessMethods {
  return {
    shouldUseHeadlessBrowser: () => false,
    runHeadlessBrowser: async () => ({ usedHeadless: false, escalatedToFull: false, snapshot: "" }),
  };
}
