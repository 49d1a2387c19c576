import type { WritableAgent } from "../core/contract.ts";
import type { PageElement } from "../../in-page/number-elements.ts";
import type { PageReading } from "./page-reading.ts";
import type { SnapshotFields } from "./snapshot-contract.ts";

/**
 * Hands what a reading found to everybody who goes by it. `known` are the numbers that the model has read: a picture has no
 * others, whatever the page has drawn since.
 */
export function takeOverPage(agent: WritableAgent<SnapshotFields>, page: PageReading, known: ReadonlySet<string>): void {
  const { url, title, text, httpStatus, elements, documents } = page;
  agent.lastSnapshotFingerprints = new Map(documents.flatMap(({ walk, elements: own }) => {
    return own.map(({ id, tagName, label, href, place, isInFrame }) => [id, { tagName, label, href, place, isInFrame, snapshotUrl: walk.url }] as const);
  }));
  const isInView = ({ box }: PageElement) => box.y + box.height > 0 && box.y < documents[0].walk.viewHeight;
  // A picture has room for the first of them only.
  const marked = elements.filter(({ id, isCovered }) => known.has(id) && !isCovered);
  agent.lastElementBoundingBoxes = [...marked.filter(isInView), ...marked.filter((element) => !isInView(element))].map(({ id, box }) => ({ id, ...box }));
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
