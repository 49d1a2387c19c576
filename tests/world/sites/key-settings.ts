/*
 * Serves a settings form whose script shows the lengths of two fields and sends no key anywhere,
 * on a page that replaces built-ins and raises faults of its own.
 */
import type { Handler } from "../serve.ts";
import { page } from "./page.ts";

/** Where an app takes its keys. It says only how long they are, and has a few faults to find. */
export const keySettings: Handler = (request, response) => {
  // Paths under /api/ answer 503 and others 404, so the page's health call logs "Health: 503" and
  // its logo doesn't load.
  if (request.url !== "/") return void response.writeHead(request.url?.startsWith("/api/") ? 503 : 404).end();
  response.setHeader("Content-Type", "text/html; charset=utf-8");
  // The submit handler has to do without push, which throws here. With 5 characters in the first
  // field and 3 in the second it shows "Saved 5 and 3 characters." The widget's error is thrown
  // from a timer, so the rest of the script has run by then.
  response.end(
    page(
      "Key settings",
      `<h1>Payment keys</h1>
      <form>
        <label>Stripe secret key <input id="secret" type="password"></label>
        <label>Stripe webhook secret <input id="webhook"></label>
        <label>Gemini key <input id="gemini"></label>
        <button id="save">Save</button>
      </form>
      <p id="result" role="status">Nothing saved.</p>
      <img src="/logo.png" alt="Logo" width="20" height="20">
      <script>
        // As some old libraries do.
        String.prototype.toJSON = function () { return "broken"; };
        Array.prototype.push = function () { throw new Error("push is gone"); };
        window.CustomEvent = null;
        document.querySelector("form").addEventListener("submit", (event) => {
          event.preventDefault();
          const lengths = ["secret", "webhook"].map((id) => document.getElementById(id).value.length);
          document.getElementById("result").textContent = "Saved " + lengths.join(" and ") + " characters.";
        });
        console.warn("The keys are old", 7);
        fetch("/api/health").then((answer) => console.error("Health:", answer.status));
        setTimeout(() => { throw new Error("Widget broke"); });
      </script>`,
    ),
  );
};
