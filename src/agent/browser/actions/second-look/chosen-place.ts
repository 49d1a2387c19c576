import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { getCardScopedFiles, isAboutCard, pickedFileOf } from "#workbench/card-context/visual-card.ts";

const mostFiles = 16;

/** What the owner has chosen in his own app with his hand, as data: its names and texts are the app's. "" for nothing. */
export function chosenPlaceOf({ card }: Pick<TaskFacts, "card">): string {
  if (!isAboutCard(card)) return "";
  const { title, route, pickedElement: picked } = card;
  const element = picked && { tag: picked.tagName, file: pickedFileOf(card), line: picked.line, component: picked.componentName, page: picked.route, text: picked.textSnippet };
  return escapeOutsideText(JSON.stringify({ section: title, page: route, files: getCardScopedFiles(card).slice(0, mostFiles), ...(element && { element }) }));
}
