/*
 * Serves a booking form and the pages around it, chosen by path. The form mixes plain fields with
 * a button in a shadow root and a frame with its own document, and sends its fields by GET to
 * /done, which lists them. The offers below it are handled in the browser alone, so a reload
 * brings them back.
 */
import type { Handler } from "../serve.ts";
import { page } from "./page.ts";

/**
 * One button shows the offers in turn: Next drops the first name and changes the text of the same
 * element, so a button found as "Garden room" then takes "Tower room". Neither the date nor the
 * guests reach /done: the date is the text of a button without a name, and the guests field sits
 * in another document.
 */
const form = `<h1>Book a room</h1>
  <form action="/done">
    <label>City <select name="city"><option>Austin</option><option>Boston</option><option>Chicago</option></select></label>
    <label>Notes <textarea name="notes"></textarea></label>
    <label><input type="checkbox" name="late"> Late arrival</label>
    <date-choice></date-choice>
    <iframe src="/guests" title="Guests" width="320" height="90"></iframe>
    <button>Book</button>
  </form>
  <p><a href="/terms" target="_blank">Terms</a></p>
  <ul id="offers"></ul>
  <button id="next">Next offers</button>
  <button id="drop">Drop the list</button>
  <p id="said" role="status"></p>
  <script>
    customElements.define("date-choice", class extends HTMLElement {
      connectedCallback() {
        const button = Object.assign(document.createElement("button"), { type: "button", textContent: "Tomorrow" });
        button.onclick = () => (button.textContent = "Tomorrow, chosen");
        this.attachShadow({ mode: "open" }).append(button);
      }
    });
    // Like many lists, this one fills the same elements with other entries.
    const offers = ["Garden room", "Tower room", "Cellar room"];
    const list = document.getElementById("offers");
    const entry = document.createElement("button");
    list.append(entry);
    const show = () => (entry.textContent = "Take the " + offers[0]);
    entry.onclick = () => (document.getElementById("said").textContent = "Taken: " + offers[0]);
    document.getElementById("next").onclick = () => { offers.shift(); show(); };
    document.getElementById("drop").onclick = () => { if (confirm("Drop all offers?")) list.remove(); };
    show();
  </script>`;

/** A page put together as pages are today: parts with documents of their own, and a list that draws itself anew. */
export const booking: Handler = (request, response) => {
  response.setHeader("Content-Type", "text/html; charset=utf-8");
  const { pathname, searchParams } = new URL(request.url ?? "/", "http://booking.test");
  if (pathname === "/guests") return void response.end(page("Guests", `<label>Guests <input name="guests"></label>`));
  if (pathname === "/terms") return void response.end(page("Terms", "<h1>Terms</h1><p>Pay on arrival.</p>"));
  if (pathname === "/done") {
    // A value over 60 characters is shown as its length: 200 letters in notes read "notes: 200".
    // An unticked box isn't sent, a ticked one reads "late: on".
    const booked = [...searchParams].map(([name, value]) => `${name}: ${value.length > 60 ? value.length : value}`).join(", ");
    // Without < and &, typed text is shown as text instead of being read as tags or entities.
    return void response.end(page("Booked", `<h1>Booked</h1><p>${booked.replace(/[<&]/g, "")}</p>`));
  }
  if (pathname !== "/") return void response.writeHead(404).end(page("Not found", "<h1>There is no such room</h1>"));
  response.end(page("Booking", form));
};
