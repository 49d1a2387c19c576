/*
 * Checks short plans against an app with two routes and one file, looking at the failed checks
 * alone.
 */
import { expect, test } from "vitest";
import { lintPlan } from "./preflight-lint.ts";

const failed = (plan: string) => lintPlan(plan, { routes: ["/cart", "/products/:id"] }, ["src/Cart.tsx"]).filter(({ passed }) => !passed);

test("a plan may promise what is missing, but not call it done", () => {
  // `/orders` is still open, so it may be missing. `/products/:key` fits `/products/:id` because
  // the parameter's name doesn't matter.
  expect(failed("- [ ] Build `/orders` in `src/Orders.tsx`\n- [x] Build `/cart` and `/products/:key` in `src/Cart.tsx`")).toEqual([]);
  expect(failed("- [x] Build `/orders` in `src/Orders.tsx`")).toMatchObject([
    { id: "files", detail: "missing: src/Orders.tsx" },
    { id: "routes", detail: "missing: /orders" },
  ]);
  expect(failed("# A cart\n- Nice to have")).toMatchObject([{ id: "steps" }]);
});
