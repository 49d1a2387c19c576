import { escapeHtml } from "#common/text/escape-html.ts";

export interface EmbedOptions {
  websitePersonality?: string | undefined;
  ownerName?: string | undefined;
  /** Of a further website, its id. */
  botId?: string | undefined;
}

/** What the owner puts into his website, so that visitors can ask his assistant: a chat that is always open. */
export function embedSnippet({ websitePersonality = "receptionist_deescalator", ownerName = "Reception Desk", botId }: EmbedOptions, baseAddress: string): string {
  const address = baseAddress.replace(/\/+$/, "");
  const config = { role: "visitor", personality: websitePersonality, ownerName, bridgeUrl: address, allowHostCoBrowsing: true };
  // A name could end the script element otherwise.
  const configText = JSON.stringify(config).replaceAll("<", "\\u003c");
  const source = `${address}/?widget=true&role=visitor&personality=${encodeURIComponent(websitePersonality)}&owner=${encodeURIComponent(ownerName)}${botId ? `&bot=${encodeURIComponent(botId)}` : ""}`;
  return [
    "<!-- Vyra Bot Universal Website Embed (Public Visitor Security Firewall + Host-Page Co-Browsing Enabled) -->",
    `<script>window.VYRA_BOT_EMBED_CONFIG = ${configText};</script>`,
    `<iframe src="${escapeHtml(source)}" title="Vyra Bot AI Assistant" allow="microphone; autoplay; clipboard-write" style="position:fixed;right:20px;bottom:20px;width:400px;height:620px;border:none;border-radius:16px;box-shadow:0 12px 40px rgba(0,0,0,.35);z-index:2147483647"></iframe>`,
  ].join("\n");
}

/** The same as a button that opens the chat. */
export function buttonSnippet({ botId, title }: { botId: string; title: string }, baseAddress: string): string {
  const address = escapeHtml(baseAddress.replace(/\/+$/, ""));
  return `<script src="${address}/vyra-embed.js" data-bot-id="${escapeHtml(botId)}" data-title="${escapeHtml(title)}" data-endpoint="${address}" defer></script>`;
}
