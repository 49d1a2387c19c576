/*
 * Serves one page whatever the path or method, so the DELETE that its buttons send is answered
 * with that page too and changes nothing on the server.
 */
import type { Handler } from "../serve.ts";
import { page } from "./page.ts";

/** Clients that can be shown and removed, and an order that Enter in its only field would place. */
export const clients: Handler = (_request, response) => {
  response.setHeader("Content-Type", "text/html; charset=utf-8");
  // The first client's entry leaves the list once its DELETE is answered. The form's handler keeps
  // the browser from sending it and writes the order into the output instead.
  response.end(
    page(
      "Clients",
      `<h1>Clients</h1>
      <ul><li>Ana <button aria-label="Delete client" onclick="fetch('/clients/ana', { method: 'DELETE' }).then(() => this.parentElement.remove())">✕</button></li>
      <li style="cursor: pointer" onclick="this.append(' is shown')">Bob <button onclick="fetch('/clients/bob', { method: 'DELETE' })">Delete</button></li></ul>
      <form onsubmit="event.preventDefault(); document.querySelector('output').textContent = 'Ordered: ' + this.lamp.value">
        <label>Lamp <input name="lamp"></label>
        <button><span>The lamp goes to Long Street 5 in Springfield, and is paid from the card that you used last. Place order</span></button>
      </form>
      <p><output>Nothing ordered.</output></p>`,
    ),
  );
};
