/*
 * Turns the active card into a block of text lines for the model, with the owner's request as the
 * last one. Fields of the card and its scoped files give the first lines, and describeElement adds
 * those on the picked element. Whitespace is collapsed in all of these before the request joins
 * them.
 */
import { getCardScopedFiles, isHeldToCard, type PickedElementRef, type VisualIdeCard } from "./visual-card.ts";

const listedFiles = 16;

/** Tells the model which section of the app the owner's request is about; the request stands last. */
export function buildCardContextPrompt(card: VisualIdeCard | null, request: string): string {
  // The result then leaves out the request as well.
  if (!card) return "";
  const { activeWorktreeBranch: branch, activeWorktreePath: path, pickedElement } = card;
  const files = getCardScopedFiles(card);
  const lines = ["[ACTIVE VISUAL IDE CARD CONTEXT]"];
  lines.push(`Card: "${card.title}" (route: ${card.route}, status: ${card.status}, progress: ${card.progressPct}%)`);
  if (branch || path) lines.push(`Worktree Isolation: branch=${branch || "swarm"} path=${path || "active"}`);
  // Asks for files besides the lock, as a locked card that knows none would forbid every edit.
  if (isHeldToCard(card)) {
    lines.push("BLAST-RADIUS LOCK ACTIVE: Only modify files listed in Scoped Files below unless the owner explicitly unlocks scope.");
  }
  // The count covers all files but at most 16 are named: 20 files give "(20)" and 16 paths.
  if (files.length > 0) lines.push(`Scoped Files (${files.length}): ${files.slice(0, listedFiles).join(", ")}`);
  if (pickedElement) lines.push(...describeElement(pickedElement));
  if (card.hasRuntimeFault && card.lastFaultSummary) lines.push(`Active Runtime Fault: ${card.lastFaultSummary}`);

  // A page's text with line breaks of its own could pass for lines of this block, the owner's request included.
  const block = lines.map((line) => line.replace(/\s+/g, " "));
  // Joins after the collapsing, so the request keeps its own line breaks.
  if (request.trim()) block.push(`User Request: ${request.trim()}`);
  return block.join("\n");
}

function describeElement(element: PickedElementRef): string[] {
  const { tagName, textSnippet, componentName, filePath, line, apiEndpoints, schemaModels } = element;
  const source = filePath ? `${componentName} @ ${filePath}${line ? `:${line}` : ""}` : componentName;
  const lines = [`Picked Live UI Element: <${tagName}> "${textSnippet}" (${source}, Tier ${element.resolutionTier})`];
  if (apiEndpoints.length > 0 || schemaModels.length > 0) {
    const endpoints = apiEndpoints.join(", ") || "client-only";
    const models = schemaModels.join(", ") || "no-db";
    lines.push(`Full-Stack Breadcrumb: ${element.route} -> ${filePath || componentName} -> [${endpoints}] -> [${models}]`);
  }
  return lines;
}
