import type { Handler } from "../serve.ts";
import { page } from "./page.ts";

/** Which day is chosen, only its colour says, and what is sent only has a code for it. */
const calendar = page("Days", `<p style="height:1500px">Massages</p>
  <p><button>17</button> <button style="background:rgb(0,160,0)">18</button> <button>19</button></p>
  <button id="book" style="width:120px;height:60px;border:0;background:rgb(0,0,250)">Book</button>
  <script>document.getElementById("book").onclick = () => fetch("/book", { method: "POST", body: "slot=c7" });</script>`);

const hotel = page("Hotel", `<h1>Hotel</h1><iframe src="http://days.test/calendar" title="Calendar" style="margin:300px 0 0 90px" width="500" height="300"></iframe>`);

/** A calendar in the page of a hotel. */
export const days: Handler = (request, response) => {
  response.writeHead(200, { "Content-Type": "text/html; charset=utf-8" }).end(request.url === "/calendar" ? calendar : hotel);
};
