import { withoutOwnPage } from "#bots/apps/own-page.ts";
import type { BotWorkspaceDatabase } from "#bots/database/bot-workspace-database.ts";

/**
 * Lists and fields that an app's page has shown so far, and its next one doesn't know, though the owner has data there: where a model
 * renames a column in the page alone, that stands empty.
 */
export function dataLeftBehind(
  database: BotWorkspaceDatabase, workspaceId: string, botId: string, pages: Record<"before" | "after", string>,
): string[] {
  const [known, used] = [namesIn(pages.before), namesIn(pages.after)];
  const isLeft = (name: string) => known.has(name) && !used.has(name);
  const { collections } = database.getBotSnapshotForUi(workspaceId, botId);
  return Object.entries(withoutOwnPage(collections)).flatMap(([list, records]) => {
    if (isLeft(list)) return [`the list "${list}" (${records.length})`];
    const fields = new Set(records.flatMap((record) => Object.keys(record)));
    return [...fields].filter(isLeft).map((field) => `"${field}" in "${list}"`);
  });
}

function namesIn(html: string): Set<string> {
  return new Set(html.match(/[\p{L}\p{N}_-]+/gu));
}
