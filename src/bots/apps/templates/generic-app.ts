import { escapeHtml } from "#common/text/escape-html.ts";
import { ownFeatures } from "../../manager/bot-features.ts";
import type { AppBot } from "./app-bot.ts";
import { card, sendButton } from "./html.ts";

/** What every bot can do, and a pad from which its owner sends it more. */
export function genericApp({ name, icon, badge, category, shortDescription, customFeatures }: AppBot): string {
  // Of one that the owner has described in a sentence, that is the only feature, too.
  const features = ownFeatures({ customFeatures }).filter((feature) => feature.trim() !== shortDescription.trim()).map(
    (feature, place) => `<li class="row"><span>${place + 1}. ${escapeHtml(feature)}</span>${sendButton("▶ Run", `Execute workflow: ${feature}`)}</li>`,
  );
  const live = card({
    badge: `${icon} ${name}`,
    pill: badge || category,
    content: `<p>${escapeHtml(shortDescription)}</p><ul>${features.join("")}</ul>`,
  });
  const customize = `Customize and upgrade my Right-Hand Docked Web App UI with a live table and calculator for ${name}`;
  const pad = card({
    badge: "🛠️ Your notes",
    content: `${sendButton("✨ Ask for a page of your own", customize)}
  <p class="hint">It can hold tables, calculators, charts or forms: whatever you ask ${escapeHtml(name)} for.</p>
  <textarea id="quickNotesPad" data-kept class="input" aria-label="Notes for ${escapeHtml(name)}"></textarea>
  <button type="button" class="btn btn-primary" data-task="${escapeHtml(`Run primary task for ${name}`)}" onclick="dispatchNotes(this.dataset.task)">🚀 Send to ${escapeHtml(name)}</button>`,
  });
  return `<div class="grid-2">${live}${pad}</div>`;
}
