import type { Handler } from "../serve.ts";
import { page } from "./page.ts";

const count = 587;
const pageSize = 50;

const table = page(
  "Members",
  `<h1>Members</h1>
  <table class="layout"><tr><td>Club <b>of 3 towns</b></td></tr></table>
  <table id="members"><thead><tr><th>Name</th><th>Town</th><th>Balance</th></tr></thead><tbody></tbody></table>
  <nav class="pagination"><span id="count"></span> <button id="back">Previous</button> <button id="on" aria-label="Next page">›</button></nav>
  <script>
    let start = 0;
    const towns = ["Waco", "Austin, North", "=Elgin"];
    const show = () => {
      const end = Math.min(start + ${pageSize}, ${count});
      const rows = Array.from({ length: end - start }, (_, index) => start + index);
      // Two members may be alike.
      document.querySelector("#members tbody").innerHTML = rows.map((row) =>
        "<tr><td>Member " + (row - row % 7 % 2) + "</td><td>" + towns[row % 3] + "</td><td>-" + row + ".50</td></tr>").join("");
      document.getElementById("count").textContent = (start + 1) + "–" + end + " of ${count}";
      document.getElementById("on").disabled = end === ${count};
      document.getElementById("back").disabled = start === 0;
    };
    const turn = (step) => () => {
      document.querySelector("#members tbody").innerHTML = "<tr><td colspan=3>Loading…</td></tr>";
      setTimeout(() => { start += step; show(); }, 120);
    };
    document.getElementById("on").onclick = turn(${pageSize});
    document.getElementById("back").onclick = turn(-${pageSize});
    show();
  </script>`,
);

const feed = page(
  "News",
  `<h1>News</h1><div id="feed"></div><p>90 items</p>
  <script>
    const feed = document.getElementById("feed");
    const add = () => {
      if (feed.childElementCount >= 90) return;
      for (let index = 0; index < 15; index++) {
        const entry = document.createElement("article");
        entry.style.minHeight = "90px";
        entry.innerHTML = "<h2>News " + (feed.childElementCount + 1) + "</h2><p>By <b>Ann</b> today</p>";
        feed.append(entry);
      }
    };
    add();
    addEventListener("scroll", () => { if (innerHeight + scrollY > document.body.scrollHeight - 200) setTimeout(add, 80); });
  </script>`,
);

/** A table of many pages, and at /news a list that grows as it is read. */
export const members: Handler = (request, response) => {
  response.setHeader("Content-Type", "text/html; charset=utf-8");
  response.end(request.url === "/news" ? feed : table);
};
