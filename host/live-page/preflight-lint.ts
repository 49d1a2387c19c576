/*
 * Compares a Markdown plan with the files and routes that the caller passes in, and reads nothing
 * from disk itself. The count of steps comes straight from the plan's checkboxes, while files and
 * addresses come from the finished steps that `plannedSteps` finds. `check` turns each pair of
 * named and missing lists into a result.
 */
import type { PreflightCheck } from "#common/operations/live-page-operations.ts";
import type { AppMap } from "../atlas/app-index.ts";
import { plannedSteps } from "../atlas/places/planned.ts";

/**
 * Takes bullets and numbers alike, as in "- [x]" or "2. [ ]", and captures the mark. `matchAll`
 * throws without the `g` flag.
 */
const box = /^\s*(?:[-*+]|\d+[.)])\s+\[([ xX~/-])\]/gm;
const mostNamed = 5;

/** What a plan says is done, compared with the app as it is. Files and addresses of open steps may still be missing. */
export function lintPlan(plan: string, { routes }: Pick<AppMap, "routes">, files: readonly string[]): PreflightCheck[] {
  const boxes = Array.from(plan.matchAll(box), ([, mark = ""]) => mark);
  const folders = new Set(files.map((file) => file.split("/")[0]));
  const done = plannedSteps(plan, (name) => folders.has(name)).filter((step) => step.isDone);
  // Drops parameter names: "/products/:id" and "/products/:key" both become "/products/:".
  const plain = (route: string) => route.replace(/:[^/]+/g, ":");
  const known = new Set(routes.map(plain));
  // A plan may name just the end of a path. "Cart.tsx" finds "src/Cart.tsx", while the slash keeps
  // "art.tsx" from doing so.
  const missingFiles = done.flatMap((step) => step.files).filter((file) => !files.some((one) => one === file || one.endsWith(`/${file}`)));
  const missingRoutes = done.flatMap((step) => step.routes).filter((route) => !known.has(plain(route)));
  // Other marks, such as "~" or "-", count as steps but not as done.
  const doneCount = boxes.filter((mark) => /x/i.test(mark)).length;
  return [
    {
      id: "steps", label: "Steps", passed: boxes.length > 0,
      detail: boxes.length > 0 ? `${doneCount} of ${boxes.length} done` : 'none yet. A step is a line such as "- [ ] Add the cart"',
    },
    check("files", "Files of finished steps", done.flatMap((step) => step.files), missingFiles),
    check("routes", "Addresses of finished steps", done.flatMap((step) => step.routes), missingRoutes),
  ];
}

function check(id: string, label: string, named: readonly string[], missing: readonly string[]): PreflightCheck {
  // A file named by several steps is listed once. With seven missing, the detail shows five and
  // "and 2 more".
  const names = [...new Set(missing)];
  const more = names.length > mostNamed ? ` and ${names.length - mostNamed} more` : "";
  // False when nothing is missing, which lets the detail below fall back to "all there" or "none
  // named". Both of those pass.
  const missed = names.length > 0 && `missing: ${names.slice(0, mostNamed).join(", ")}${more}`;
  return { id, label, passed: names.length === 0, detail: missed || (named.length > 0 ? "all there" : "none named") };
}
