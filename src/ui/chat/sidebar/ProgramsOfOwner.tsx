import { Suspense } from "react";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { lazyPart } from "../../kit/lazy-part.ts";

const CodingPrograms = lazyPart(() => import("./CodingPrograms.tsx").then((module) => module.CodingPrograms));

/** Nothing of it loads for those who have connected none. */
export function ProgramsOfOwner({ isRail = false }: { isRail?: boolean }) {
  const hasAny = useBrowserAgent(({ bridgePrograms }) => bridgePrograms.length > 0);
  return <Suspense>{hasAny && <CodingPrograms isRail={isRail} />}</Suspense>;
}
