/*
 * Serves a form whose script relies on event.isTrusted, which the browser sets to false for events
 * that a script dispatches. The last text from a trusted input event is kept in typed, and an
 * untrusted one puts the field back to it.
 */
import type { Handler } from "../serve.ts";
import { page } from "./page.ts";

/** A page that takes only what a person does: clicks and keys that a script makes up are refused. */
export const strictForm: Handler = (_request, response) => {
  response.setHeader("Content-Type", "text/html; charset=utf-8");
  // A value set without any event stays visible, but Send still goes by typed.
  response.end(
    page(
      "Strict form",
      `<h1>Strict form</h1>
      <form>
        <label>Name <input id="name"></label>
        <button type="button" id="send">Send</button>
      </form>
      <p id="result" role="status">Nothing sent.</p>
      <script>
        let typed = "";
        const name = document.getElementById("name");
        const result = document.getElementById("result");
        name.addEventListener("input", (event) => {
          if (event.isTrusted) typed = name.value;
          else name.value = typed;
        });
        document.getElementById("send").addEventListener("click", (event) => {
          result.textContent = event.isTrusted && typed ? "Thank you, " + typed + "." : "Refused.";
        });
      </script>`,
    ),
  );
};
