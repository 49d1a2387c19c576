import { Eye } from "lucide-react";
import { useState } from "react";
import { homeMission } from "#workbench/mission/phone/home-mission.ts";
import { Button } from "../kit/controls/Button.tsx";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { hasPage } from "./has-page.ts";
import { PagePicture } from "./PagePicture.tsx";

/** On the phone, below a reply that has changed the project: its app as it looks by now. */
export function LookAtPage({ projectId }: { projectId: string | undefined }) {
  const [route, setRoute] = useState<string | null>(null);
  const { projectId: shownId, modules = [], changes = [] } = useServiceState(homeMission, ({ mission }) => mission) ?? {};
  const pages = modules.filter(hasPage);
  if (pages.length === 0 || (projectId !== undefined && projectId !== shownId)) return null;
  const changed = pages.filter(({ files }) => changes.some(({ filePath }) => files.includes(filePath)));
  // Of several, nobody knows which one he means.
  const first = changed.length === 1 ? (changed[0]?.route ?? "/") : "/";
  return (
    <>
      <Button size="small" icon={Eye} onClick={() => setRoute(first)} className="w-fit">Look at it</Button>
      <PagePicture page={route === null ? null : { route, releaseId: "" }} others={pages} onChoose={setRoute} onClose={() => setRoute(null)} />
    </>
  );
}
