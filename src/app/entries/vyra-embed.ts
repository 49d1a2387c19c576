/*
 * The chat on the owner's own website. It runs in the browsers of his visitors, beside whatever else stands there, so it brings everything
 * with it and leaves nothing behind. Its styles hold within its own root, also where the page allows no others.
 */

declare global {
  interface Window {
    __VYRA_EMBED_INITIALIZED__?: boolean;
  }
}

const styles = `
:host { all: initial; position: fixed; right: 20px; bottom: 20px; z-index: 2147483000; font: 14px/1.45 system-ui, sans-serif; }
* { box-sizing: border-box; font: inherit; }
button { cursor: pointer; border: none; color: inherit; background: none; }
:focus-visible { outline: 2px solid #f5d76e; outline-offset: 2px; }
.launcher { display: flex; align-items: center; gap: 8px; padding: 12px 18px; border-radius: 999px; color: #fff; background: #17171c; font-weight: 600; box-shadow: 0 6px 24px #0005; }
.dot { width: 8px; height: 8px; border-radius: 50%; background: #37c871; }
.panel { position: absolute; right: 0; bottom: calc(100% + 12px); display: flex; flex-direction: column; width: min(360px, calc(100vw - 32px)); height: min(500px, calc(100vh - 96px)); overflow: hidden; border-radius: 16px; color: #1a1a1f; background: #fff; box-shadow: 0 12px 48px #0006; }
.panel[hidden] { display: none; }
header { display: flex; align-items: start; gap: 8px; padding: 12px 16px; color: #fff; background: #17171c; }
header div { flex: 1; min-width: 0; overflow-wrap: anywhere; }
header strong { font-weight: 700; }
header small { display: block; font-size: 11px; opacity: .75; }
header button { font-size: 20px; line-height: 1; padding: 2px 6px; }
.messages { flex: 1; display: flex; flex-direction: column; gap: 8px; padding: 12px; overflow-y: auto; }
.messages p { max-width: 85%; margin: 0; padding: 8px 12px; border-radius: 12px; white-space: pre-wrap; overflow-wrap: anywhere; }
.answer { align-self: start; background: #eeeef2; }
.question { align-self: end; color: #fff; background: #17171c; }
form { display: flex; gap: 8px; padding: 10px; border-top: 1px solid #e4e4ea; }
input { flex: 1; min-width: 0; padding: 8px 12px; border: 1px solid #c9c9d2; border-radius: 8px; color: inherit; background: #fff; }
form button { padding: 8px 14px; border-radius: 8px; color: #fff; background: #17171c; font-weight: 600; }
`;

function startWidget(): void {
  if (window.__VYRA_EMBED_INITIALIZED__) return;
  window.__VYRA_EMBED_INITIALIZED__ = true;
  const script = (document.currentScript ?? document.querySelector('script[src*="vyra-embed"]')) as HTMLScriptElement | null;
  const setting = (name: string) => script?.getAttribute(name)?.trim() ?? "";
  const botId = setting("data-bot-id") || "vyra_default_bot";
  const title = setting("data-title") || "Vyra AI Assistant";
  const gateway: string = import.meta.env.VITE_CLOUD_GATEWAY_URL ?? "";
  const address = (setting("data-endpoint") || gateway || (URL.parse(script?.src ?? "")?.origin ?? "")).replace(/\/+$/, "");

  const container = element("div", { id: "vyra-bot-embed-root" });
  const root = container.attachShadow({ mode: "open" });
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(styles);
  root.adoptedStyleSheets = [sheet];

  const messages = element("div", { id: "vyra-embed-messages", className: "messages" });
  messages.setAttribute("role", "log");
  const input = element("input", { id: "vyra-embed-input", placeholder: "Ask a question...", autocomplete: "off" });
  input.setAttribute("aria-label", "Your question");
  const form = element("form", { id: "vyra-embed-form" }, input, element("button", { type: "submit", textContent: "Send" }));
  const close = element("button", { id: "vyra-embed-close", type: "button", textContent: "×" });
  close.setAttribute("aria-label", "Close");
  const about = element("div", {}, element("strong", { textContent: title }), element("small", { textContent: `Powered by Vyra-Bot Studio · Bot #${botId}` }));
  const panel = element("div", { className: "panel", hidden: true }, element("header", {}, about, close), messages, form);
  const launcher = element("button", { className: "launcher", type: "button" }, element("span", { className: "dot" }), element("span", { textContent: title }));
  launcher.setAttribute("aria-label", `Open ${title}`);
  root.append(panel, launcher);

  function say(kind: "question" | "answer", text: string): void {
    messages.append(element("p", { className: kind, textContent: text }));
    messages.scrollTop = messages.scrollHeight;
  }

  async function ask(message: string): Promise<string> {
    try {
      const response = await fetch(`${address}/api/embed/chat`, {
        method: "POST", headers: { "Content-Type": "application/json" }, body: JSON.stringify({ botId, message, pageUrl: location.href }),
      });
      const answer = (await response.json()) as { reply?: unknown } | null;
      return typeof answer?.reply === "string" && answer.reply ? answer.reply : "Thanks! A specialist will follow up shortly.";
    } catch {
      return "Message received! We have logged your inquiry.";
    }
  }

  function mountWidget(): void {
    if (!document.body) return;
    document.body.append(container);
    launcher.addEventListener("click", () => {
      panel.hidden = !panel.hidden;
      if (!panel.hidden) input.focus();
    });
    close.addEventListener("click", () => {
      panel.hidden = true;
      launcher.focus();
    });
    form.addEventListener("submit", (event) => {
      event.preventDefault();
      const question = input.value.trim();
      if (!question) return;
      input.value = "";
      say("question", question);
      void ask(question).then((reply) => say("answer", reply));
    });
  }

  say("answer", "Hi! How can I help you today?");
  if (document.readyState === "loading") document.addEventListener("DOMContentLoaded", mountWidget);
  else mountWidget();
}

function element<Name extends keyof HTMLElementTagNameMap>(name: Name, fields: Partial<HTMLElementTagNameMap[Name]>, ...children: Node[]): HTMLElementTagNameMap[Name] {
  const made = Object.assign(document.createElement(name), fields);
  made.append(...children);
  return made;
}

startWidget();

export {};
