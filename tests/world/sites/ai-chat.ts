/*
 * Serves a chat page whose conversation runs in the browser, while the server decides by cookie
 * which of three pages to show. Without a cookie the wall asks for a sign-in; a POST sets the
 * cookie and leads back to the start, where the chat or the check for humans appears. In the chat,
 * pasted or typed text collects in written, sending hands it to reply, and reply draws the fixed
 * answer piece by piece unless words in the question change its course.
 */
import type { Handler } from "../serve.ts";
import { page } from "./page.ts";

/** What it answers, piece by piece. */
const answer = [
  "<h2>VERDICT: WARNINGS</h2>",
  "<p>The plan is sound, but NEEDS_FIX stands in two places:</p>",
  "<ul><li>Payments that fail twice are charged twice</li><li>Nobody is told when the export ends</li></ul>",
  "<pre><div><span>sql</span><button>Copy</button></div><code class='language-sql'>select id\nfrom payments\nwhere tries > 1;\n</code></pre>",
  "<table><thead><tr><th>Step</th><th>State</th></tr></thead><tbody><tr><td>Export</td><td>open | late</td></tr></tbody></table>",
];

/**
 * Inside this template a doubled backslash reaches the browser as one. written is the truth: the
 * observer draws again when the element's text differs from it, and draw's own changes end there
 * because the text then matches. "hold it back" keeps the send button disabled, "stumble" fails
 * until Regenerate asks without the first such word, "use up" gives the limit notice, "slowly"
 * waits 3000 ms instead of 150 after a part, and "freeze" stops after two parts with the stop
 * button still there. That count works because each part is one top-level element.
 */
const chat = `
  <main id="thread"></main>
  <form>
    <div id="prompt-textarea" contenteditable="true" role="textbox" aria-label="Ask anything" style="min-height: 48px; border: 1px solid"></div>
    <button type="button" data-testid="send-button" aria-label="Send prompt" disabled>↑</button>
  </form>
  <script>
    const answer = ${JSON.stringify(answer)};
    const thread = document.getElementById("thread");
    const composer = document.getElementById("prompt-textarea");
    const send = document.querySelector("[data-testid='send-button']");
    let written = "";

    /** The text is the editor's own: what is written past it doesn't stay. */
    function draw() {
      composer.replaceChildren(...written.split("\\n").filter(Boolean).map((line) => Object.assign(document.createElement("p"), { textContent: line })));
      send.disabled = !written || written.includes("hold it back");
    }
    new MutationObserver(() => {
      if (composer.textContent !== written.replaceAll("\\n", "")) draw();
    }).observe(composer, { childList: true, characterData: true, subtree: true });
    composer.addEventListener("paste", (event) => {
      event.preventDefault();
      written += event.clipboardData.getData("text/plain").replaceAll("\\r", "");
      draw();
    });
    composer.addEventListener("beforeinput", (event) => {
      event.preventDefault();
      if (event.inputType.startsWith("delete")) written = "";
      else written += event.data ?? "";
      draw();
    });
    send.addEventListener("click", () => {
      const question = written;
      written = "";
      draw();
      if (location.pathname === "/") history.pushState(null, "", "/c/asked-" + Date.now());
      add("user", question);
      reply(question);
    });

    function add(role, text) {
      const message = Object.assign(document.createElement("div"), { textContent: text });
      message.dataset.messageAuthorRole = role;
      thread.append(message);
      return message;
    }

    async function fail(question) {
      const notice = Object.assign(document.createElement("div"), { textContent: "Something went wrong." });
      notice.setAttribute("role", "alert");
      thread.append(notice);
      await pause(1500);
      const again = Object.assign(document.createElement("button"), { textContent: "Regenerate" });
      again.onclick = () => {
        notice.remove();
        again.remove();
        reply(question.replace("stumble", ""));
      };
      thread.append(again);
    }

    const pause = (ms) => new Promise((resolve) => setTimeout(resolve, ms));

    async function reply(question) {
      if (question.includes("stumble")) return fail(question);
      const stop = Object.assign(document.createElement("button"), { textContent: "Stop streaming" });
      stop.dataset.testid = "stop-button";
      stop.setAttribute("aria-label", "Stop streaming");
      let isStopped = false;
      stop.onclick = () => {
        isStopped = true;
        stop.remove();
      };
      document.body.append(stop);
      await pause(400);
      const message = add("assistant", "");
      if (question.includes("use up")) {
        message.textContent = "You've reached your usage limit. Come back tomorrow.";
        return stop.remove();
      }
      for (const part of [...answer, "<p>I have read " + question.length + " characters.</p>"]) {
        if (isStopped) return;
        if (question.includes("freeze") && message.children.length === 2) return;
        // As such pages do: nothing is drawn in a tab that stands still.
        await new Promise((resolve) => requestAnimationFrame(resolve));
        message.insertAdjacentHTML("beforeend", part);
        await pause(question.includes("slowly") ? 3000 : 150);
      }
      stop.remove();
    }
  </script>`;

/**
 * The first button posts to the form's /session, the second to its own formaction, /doubt, and so
 * leads to the human check.
 */
const wall = `<h1>Ask</h1><p>Sign in to continue</p>
  <form method="post" action="/session"><button>Sign in as Ana</button><button formaction="/doubt">Sign in from a new place</button></form>`;

/**
 * Posting to /session replaces the cookie's value with ana, so passing the check opens the chat.
 */
const humanCheck = `<form method="post" action="/session"><button>I am a person</button></form>`;

/** An AI chat that people are signed in to. Words in the question choose what goes wrong. */
export const aiChat: Handler = (request, response) => {
  if (request.method === "POST") {
    const visitor = request.url === "/doubt" ? "somebody" : "ana";
    // 303 makes the browser fetch / with GET, so loading the page again doesn't post a second
    // time. The cookie lasts a day, past the end of a browser session.
    response.writeHead(303, { Location: "/", "Set-Cookie": `ask=${visitor}; Path=/; Max-Age=86400` }).end();
    return;
  }
  response.setHeader("Content-Type", "text/html; charset=utf-8");
  const { cookie = "" } = request.headers;
  if (cookie.includes("ask=somebody")) response.end(page("Just a moment...", humanCheck));
  else response.end(page("Ask", cookie.includes("ask=ana") ? chat : wall));
};
