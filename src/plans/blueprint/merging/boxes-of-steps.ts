import { linesOf, readPlanLines } from "../plan-lines.ts";
import { stepKey } from "../same-steps.ts";

const bullet = /^(?:[-*+]|\d+[.)])\s+(?=\S)/;

/** Models write a section's steps anew as a mere list, and they are steps all the same. What is done among them is known elsewhere. */
export function withBoxesOfSteps(was: string, written: string): string {
  const steps = readPlanLines(linesOf(was)).flatMap((read) => (read.kind === "step" ? [stepKey(read.label)] : []));
  const lines = readPlanLines(linesOf(written));
  if (steps.length === 0 || lines.some(({ kind }) => kind === "step")) return written;
  const points = lines.map(({ kind, line }) => (kind === "text" && bullet.test(line) ? stepKey(line.replace(bullet, "")) : ""));
  const kept = steps.filter((step) => points.includes(step));
  if (kept.length * 2 < steps.length) return written;
  return lines.map(({ line }, index) => (points[index] ? line.replace(bullet, (mark) => `${mark}[ ] `) : line)).join("\n");
}
