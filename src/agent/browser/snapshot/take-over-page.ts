import type { WritableAgent } from "../core/contract.ts";
import type { PageElement } from "./page-scripts/number-elements.ts";
import type { PageReading } from "./page-reading.ts";
import type { SnapshotFields } from "./snapshot-contract.ts";

/** Hands what a reading found to everybody who goes by it. */
export function takeOverPage(agent: WritableAgent<SnapshotFields>, page: PageReading): void {
  const { url, title, text, httpStatus, elements, documents } = page;
  agent.lastSnapshotFingerprints = new Map(documents.flatMap(({ walk, elements: own }) => {
    return own.map(({ id, tagName, label, href, place }) => [id, { tagName, label, href, place, snapshotUrl: walk.url }] as const);
  }));
  const isInView = ({ box }: PageElement) => box.y + box.height > 0 && box.y < documents[0].walk.viewHeight;
  // A picture has room for the first of them only.
  const inView = elements.filter(isInView);
  agent.lastElementBoundingBoxes = [...inView, ...elements.filter((element) => !isInView(element))].map(({ id, box }) => ({ id, ...box }));
  agent.lastElementFrames = new Map(documents.flatMap(({ way, elements: own }) => own.map(({ id }) => [id, way] as const)));
  agent.lastReadFrames = documents.map(({ way }) => way);
  agent.currentActiveSubTabs = elements.filter(({ route }) => route?.isTab && route.isActive).map(({ label }) => label);
  agent.currentVisibleAlerts = page.alerts;
  agent.currentCover = documents.find(({ cover }) => cover)?.cover ?? "";
  agent.currentVisibleFullPageText = text;
  agent.currentVisibleSectionHint = page.sections.join(" | ");
  agent.noteReadPage({ url, title, text, httpStatus });
  agent.recordSessionObservedText(text);
}
