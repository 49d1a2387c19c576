import { escapeHtml } from "#common/text/escape-html.ts";

interface Card {
  badge: string;
  look?: "badge-gold" | "badge-red";
  pill?: string;
  /** HTML. */
  content: string;
}

/** Of the studio's own pages. A page that a bot has written is drawn anew with its data. */
export function card({ badge, look = "badge-gold", pill, content }: Card): string {
  return `<section class="card" data-by="studio">
  <header class="card-header"><h2 class="${look}">${escapeHtml(badge)}</h2>${pill ? `<span class="pill">${escapeHtml(pill)}</span>` : ""}</header>
  ${content}
</section>`;
}

/** A button that sends the bot a text. */
export function sendButton(label: string, prompt: string, look = ""): string {
  return `<button type="button" class="btn ${look}" data-prompt="${escapeHtml(prompt)}" onclick="sendToBot(this.dataset.prompt)">${escapeHtml(label)}</button>`;
}
