/*
 * Draws the owner's coding programs as soon as `bridgePrograms` holds at least one.
 */
import { Suspense } from "react";
import { useLaterAgent } from "../../kit/later-agent.ts";
import { lazyPart } from "../../kit/lazy-part.ts";

const CodingPrograms = lazyPart(() => import("./CodingPrograms.tsx").then((module) => module.CodingPrograms));

/** Nothing of it loads for those who have connected none. */
export function ProgramsOfOwner({ isRail = false }: { isRail?: boolean }) {
  const hasAny = useLaterAgent(({ bridgePrograms }) => bridgePrograms.length > 0, false);
  // Suspense has no fallback, so the place stays empty while the part loads.
  return <Suspense>{hasAny && <CodingPrograms isRail={isRail} />}</Suspense>;
}
