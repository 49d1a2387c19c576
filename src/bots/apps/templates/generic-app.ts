import { escapeHtml } from "#common/text/escape-html.ts";
import { ownFeatures } from "../../manager/bot-features.ts";
import type { AppBot } from "./app-bot.ts";
import { card, sendButton } from "./html.ts";

/** What every bot can do, and a pad from which its owner sends it more. */
export function genericApp({ name, icon, badge, category, shortDescription, customFeatures }: AppBot): string {
  const features = ownFeatures({ customFeatures }).map(
    (feature, place) => `<li class="row"><span>${place + 1}. ${escapeHtml(feature)}</span>${sendButton("▶ Run", `Execute workflow: ${feature}`)}</li>`,
  );
  const live = card({
    badge: `${icon} ${name.toUpperCase()} — LIVE WORKSPACE`,
    pill: badge || category,
    content: `<p>${escapeHtml(shortDescription)}</p><ul>${features.join("")}</ul>`,
  });
  const customize = `Customize and upgrade my Right-Hand Docked Web App UI with a live table and calculator for ${name}`;
  const pad = card({
    badge: "🛠️ LIVE INTERACTIVE DATA & CALCULATOR PAD",
    content: `${sendButton("✨ Ask Bot to Customize This UI", customize)}
  <p class="hint">Every bot can add calculators, tables, charts or approval forms to this page with <code>open_bot_workspace_ui</code>.</p>
  <textarea id="quickNotesPad" data-kept class="input" aria-label="Notes for ${escapeHtml(name)}"></textarea>
  <button type="button" class="btn btn-primary" data-task="${escapeHtml(`Run primary task for ${name}`)}" onclick="dispatchNotes(this.dataset.task)">🚀 Dispatch Input to ${escapeHtml(name)}</button>`,
  });
  return `<div class="grid-2">${live}${pad}</div>`;
}
