/*
 * Serves tables and lists that are read in parts: member rows swapped in place, a feed that grows
 * on scrolling, an order with merged cells, and a report that loads a new document for each page.
 * Members and news are made in the browser after short delays, so rows read too early may be
 * missing, while the report's page number goes to the server.
 */
import type { Handler } from "../serve.ts";
import { page } from "./page.ts";

/**
 * Makes twelve pages of 50: the last starts at 550 and holds 37 rows.
 */
const count = 587;
const pageSize = 50;

/**
 * start is what the buttons share: turn first puts in a Loading row, and after 120 ms moves start
 * and draws. The name's sum gives rows 0 and 1 both "Member 0", while town and balance still
 * differ. Rows go under #members because the layout table above has a body too.
 */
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

/**
 * add puts in 15 entries at a time and stops at 90, so six rounds fill the feed. Coming within 200
 * pixels of the end asks for a round after 80 ms. Several scroll events may ask for several
 * rounds; the check in add still ends them at 90, a multiple of 15.
 */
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

/** Its "Next" buttons show another picture, and place the order. */
const order = page(
  "Order",
  `<header>3 items in your cart</header><h1>Your order</h1>
  <div class="carousel">Lamps <button aria-label="Next" onclick="location = '/paid'">›</button></div>
  <table><thead><tr><th rowspan="2">Room</th><th colspan="2">Lamps</th></tr><tr><th>Old</th><th>New</th></tr></thead>
    <tbody><tr><td rowspan="2">Hall</td><td>1</td><td>2</td></tr><tr><td>3</td><td>4</td></tr><tr><td>Attic</td><td colspan="2">5</td></tr></tbody>
    <tfoot><tr><td>All</td><td>9</td><td>6</td></tr></tfoot></table>
  <form action="/paid"><span>Step 2 of 3</span> <button type="button">Previous</button> <button>Next</button></form>`,
);

/**
 * Page 2 has the rows 2.1, 2.2 and 2.3, its own number in bold and the other two as links. Inside
 * /reports a link changes the frame and leaves the page around it.
 */
const report = (number: number) => page(
  "Report",
  `<table><tr><th>Day</th></tr>${[1, 2, 3].map((day) => `<tr><td>${number}.${day}</td></tr>`).join("")}</table>
  <p>${[1, 2, 3].map((other) => (other === number ? `<b>${other}</b>` : `<a href="/report?page=${other}">${other}</a>`)).join(" ")}</p>`,
);

/**
 * A table of many pages; at /news a list that grows as it is read, at /order a table of one page, and at /reports one in a
 * frame that loads anew for each page.
 */
export const members: Handler = (request, response) => {
  response.setHeader("Content-Type", "text/html; charset=utf-8");
  const { pathname, searchParams } = new URL(request.url ?? "/", "http://members.test");
  // Built on each request, so a report is made even when another path was asked for. Without page
  // in the query its number is 1.
  const others: Record<string, string> = {
    "/news": feed,
    "/order": order,
    "/paid": page("Paid", "<h1>Paid</h1>"),
    "/report": report(Number(searchParams.get("page") ?? 1)),
    "/reports": page("Reports", `<h1>Reports</h1><iframe src="/report" width="600" height="300"></iframe>`),
  };
  // An unknown path gets the member table, with status 200.
  response.end(others[pathname] ?? table);
};
