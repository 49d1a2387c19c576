/*
 * The chat on the owner's own website. It runs in the browsers of his visitors, beside whatever else stands there, so it brings everything
 * with it and leaves nothing behind. Its styles hold within its own root, also where the page allows no others.
 */

declare global {
  interface Window {
    /**
     * Set on the page's window, not in the module, so that a second copy of the script sees it
     * too.
     */
    __VYRA_EMBED_INITIALIZED__?: boolean;
  }
}

/** The page's own rules reach the outermost element, and give way only to what is important. */
const styles = `
:host { all: initial !important; position: fixed !important; right: 20px !important; bottom: 20px !important; z-index: 2147483000 !important; font: 14px/1.45 system-ui, sans-serif !important; }
:host([data-fills-page]) { inset: 0 !important; }
* { box-sizing: border-box; font: inherit; }
button { cursor: pointer; border: none; color: inherit; background: none; }
:focus-visible { outline: 2px solid #8a6d00; outline-offset: 2px; }
.launcher { display: flex; align-items: center; gap: 8px; max-width: calc(100vw - 40px); padding: 12px 18px; border-radius: 999px; color: #fff; background: #17171c; font-weight: 600; box-shadow: 0 6px 24px #0005; }
.dot { flex: none; width: 8px; height: 8px; border-radius: 50%; background: #37c871; }
.panel { position: absolute; right: 0; bottom: calc(100% + 12px); display: flex; flex-direction: column; width: min(360px, calc(100vw - 32px)); height: min(500px, calc(100vh - 96px)); overflow: hidden; border-radius: 16px; color: #1a1a1f; background: #fff; box-shadow: 0 12px 48px #0006; }
:host([data-fills-page]) .panel { inset: 0; width: auto; height: auto; border-radius: 0; box-shadow: none; }
[hidden], :host([data-fills-page]) :is(.launcher, header button) { display: none; }
header { display: flex; align-items: start; gap: 8px; padding: 12px 16px; color: #fff; background: #17171c; }
header div { flex: 1; min-width: 0; overflow-wrap: anywhere; }
header strong { font-weight: 700; }
header small { display: block; font-size: 11px; opacity: .75; }
header button { font-size: 20px; line-height: 1; padding: 2px 6px; }
header button:focus-visible { outline-color: #f5d76e; }
.messages { flex: 1; display: flex; flex-direction: column; gap: 8px; padding: 12px; overflow-y: auto; }
.messages p { max-width: 85%; margin: 0; padding: 8px 12px; border-radius: 12px; white-space: pre-wrap; overflow-wrap: anywhere; }
.answer { align-self: start; background: #eeeef2; }
.question { align-self: end; color: #fff; background: #17171c; }
form { display: flex; gap: 8px; padding: 10px; border-top: 1px solid #e4e4ea; }
input { flex: 1; min-width: 0; padding: 8px 12px; border: 1px solid #8b8b96; border-radius: 8px; color: inherit; background: #fff; }
form button { padding: 8px 14px; border-radius: 8px; color: #fff; background: #17171c; font-weight: 600; }
/* Phones zoom into fields with smaller letters. */
@media (max-width: 480px) { input { font-size: 16px; } }
`;

/**
 * Builds the whole widget detached from the page and fills in the greeting, then hands over to
 * `mountWidget`, which puts it in as one piece once there is a body. The inner functions share the
 * elements made here.
 */
function startWidget(): void {
  if (window.__VYRA_EMBED_INITIALIZED__) return;
  window.__VYRA_EMBED_INITIALIZED__ = true;
  // `currentScript` is null while a module runs. Then the first script tag with this name in its
  // address has to do, and without one the settings below fall back to their defaults.
  const script = (document.currentScript ?? document.querySelector('script[src*="vyra-embed"]')) as HTMLScriptElement | null;
  // A missing attribute and a blank one both give an empty string, so that `||` goes on to the
  // next choice.
  const setting = (name: string) => script?.getAttribute(name)?.trim() ?? "";
  const botId = setting("data-bot-id") || "vyra_default_bot";
  const title = setting("data-title") || "Vyra AI Assistant";
  const gateway: string = import.meta.env.VITE_CLOUD_GATEWAY_URL ?? "";
  const address = (setting("data-endpoint") || gateway || (script?.src ? new URL(script.src).origin : "")).replace(/\/+$/, "");
  /** On the small page that a studio gives to frames of other websites. */
  const fillsPage = script?.hasAttribute("data-fills-page") ?? false;

  const container = element("div", { id: "vyra-bot-embed-root" });
  container.toggleAttribute("data-fills-page", fillsPage);
  const root = container.attachShadow({ mode: "open" });
  addStyles(root);

  // The tab stop lets keyboard users scroll the list, and the role `log` has screen readers
  // announce what is added.
  const messages = element("div", { id: "vyra-embed-messages", className: "messages", tabIndex: 0 });
  messages.setAttribute("role", "log");
  messages.setAttribute("aria-label", "Messages");
  const input = element("input", { id: "vyra-embed-input", placeholder: "Ask a question...", autocomplete: "off" });
  input.setAttribute("aria-label", "Your question");
  const form = element("form", { id: "vyra-embed-form" }, input, element("button", { type: "submit", textContent: "Send" }));
  const close = element("button", { id: "vyra-embed-close", type: "button", textContent: "×" });
  close.setAttribute("aria-label", "Close");
  const about = element("div", {}, element("strong", { textContent: title }), element("small", { textContent: `Powered by Vyra-Bot Studio · Bot #${botId}` }));
  // Starts closed, except where it is the whole page. The `[hidden]` rule has to stand after
  // `.panel` in the styles, or that one's `display: flex` would keep the closed panel in sight.
  const panel = element("div", { className: "panel", hidden: !fillsPage }, element("header", {}, about, close), messages, form);
  panel.setAttribute("role", fillsPage ? "main" : "dialog");
  panel.setAttribute("aria-label", title);
  const launcher = element("button", { className: "launcher", type: "button" }, element("span", { className: "dot" }), element("span", { textContent: title }));
  launcher.setAttribute("aria-label", `Open ${title}`);
  root.append(panel, launcher);

  // The text goes in as `textContent`, so markup in a question or a reply shows as plain letters
  // and never becomes part of the page.
  function say(kind: "question" | "answer", text: string): void {
    messages.append(element("p", { className: kind, textContent: text }));
    messages.scrollTop = messages.scrollHeight;
  }

  // Sends this one message without the earlier ones, and never rejects: a failed request and an
  // unreadable body each end in a sentence for the visitor. The caller relies on that and has no
  // `catch`.
  async function ask(message: string): Promise<string> {
    let response: Response;
    try {
      response = await fetch(`${address}/api/embed/chat`, {
        method: "POST", headers: { "Content-Type": "application/json" }, body: JSON.stringify({ botId, message, pageUrl: location.href }),
      });
    } catch {
      return "Your message didn't get through. Please try again later, or contact us in another way.";
    }
    try {
      const answer = (await response.json()) as { reply?: unknown } | null;
      // A body of `null`, a reply that is a number and one of mere spaces all get the stock
      // sentence.
      return typeof answer?.reply === "string" && answer.reply.trim() ? answer.reply : "Thanks! A specialist will follow up shortly.";
    } catch {
      // Reached when the body isn't JSON. An empty 204 counts as received, an HTML page with
      // status 502 as nobody there.
      return response.ok ? "Message received! We have logged your inquiry." : "Nobody can answer at the moment. Please try again later, or contact us in another way.";
    }
  }

  // Opens or closes the panel. It has to change `hidden` first: a hidden list has no height to
  // scroll by, and a hidden field takes no focus.
  function show(isShown: boolean): void {
    panel.hidden = !isShown;
    launcher.setAttribute("aria-expanded", String(isShown));
    // An answer may have come meanwhile.
    messages.scrollTop = messages.scrollHeight;
    // On closing, the focused element vanishes with the panel, so the focus goes back to the
    // button that opens it.
    (isShown ? input : launcher).focus();
  }

  // Has to run once, since it adds the listeners as well. Without a body it leaves the page as it
  // was.
  function mountWidget(): void {
    if (!document.body) return;
    document.body.append(container);
    launcher.setAttribute("aria-expanded", "false");
    launcher.addEventListener("click", () => show(Boolean(panel.hidden)));
    close.addEventListener("click", () => show(false));
    // From outside, nobody sees that the keys go into a field: the page's own shortcuts would take them.
    for (const type of ["keydown", "keypress", "keyup"]) container.addEventListener(type, (event) => event.stopPropagation());
    // Hears the key on its way up, before the container stops it. A panel that fills the page
    // stays, as no launcher is in sight there to bring it back.
    panel.addEventListener("keydown", ({ key }) => {
      if (key === "Escape" && !fillsPage) show(false);
    });
    form.addEventListener("submit", (event) => {
      // Otherwise the browser would send the form itself and load the visitor's page anew.
      event.preventDefault();
      const question = input.value.trim();
      if (!question) return;
      input.value = "";
      say("question", question);
      // The field stays free meanwhile. Of two questions sent quickly, the reply that arrives
      // first also stands first.
      void ask(question).then((reply) => say("answer", reply));
    });
  }

  say("answer", "Hi! How can I help you today?");
  // A script in the head runs before there is a body. Past "loading" the body has been read, and
  // waiting for an event that may be over would leave the widget out.
  if (document.readyState === "loading") document.addEventListener("DOMContentLoaded", mountWidget);
  else mountWidget();
}

/**
 * A sheet made by script also works where the page's policy forbids inline style elements. Older
 * browsers throw at the constructor and get a style element instead.
 */
function addStyles(root: ShadowRoot): void {
  try {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(styles);
    root.adoptedStyleSheets = [sheet];
  } catch {
    // Browsers from before 2023.
    root.append(element("style", { textContent: styles }));
  }
}

/**
 * Sets properties, not attributes, which is why the `aria-` names and roles are set apart from it.
 * Children come after the fields, because a `textContent` set later would wipe them out.
 */
function element<Name extends keyof HTMLElementTagNameMap>(name: Name, fields: Partial<HTMLElementTagNameMap[Name]>, ...children: Node[]): HTMLElementTagNameMap[Name] {
  const made = Object.assign(document.createElement(name), fields);
  made.append(...children);
  return made;
}

// Stands below `styles`, which has to have its value by the time `addStyles` reads it.
startWidget();

/**
 * Makes this a module, without which TypeScript refuses `declare global`.
 */
export {};
