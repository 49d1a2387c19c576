/*
 * Serves the pages of a test site that are awkward for a program to read, and the payment form
 * that they embed from another host. Most pages are strings built once at load; the reader handler
 * picks one by the request's URL and wraps it with page(), while a long page is built anew for its
 * request. The crowded page frames "/inner", which in turn frames "/deep" on pay.test, so three
 * documents nest across two hosts. What a click changes lives in the browser alone, so a reload
 * starts afresh.
 */
import type { Handler } from "../serve.ts";
import { page } from "./page.ts";

/**
 * These names go unescaped into HTML and into single-quoted strings inside onclick attributes, so
 * a name with an apostrophe or a double quote would break its buttons.
 */
const customers = ["Ann Miller", "Bob Stone", "Cem Kaya"];
/**
 * Balances follow the position: Ann Miller has 100 $, Bob Stone 200 $, Cem Kaya 300 $. The button
 * calls the say() that the crowded page's own script defines, so these rows work only there.
 */
const rows = customers.map((name, index) => `<tr><td>${name}</td><td>${(index + 1) * 100} $</td><td><button onclick="say('Edited ${name}')">Edit</button></td></tr>`);
/**
 * Numbered from 0, so the last is "Country 239". Without a value attribute, an option's value is
 * its text.
 */
const countries = Array.from({ length: 240 }, (_, index) => `<option>Country ${index}</option>`);

/**
 * Fields named childNodes, localName and parentNode hide those properties of their form, and the
 * image named body hides document.body. Both custom elements have closed shadow roots, so their
 * shadowRoot reads null. The feed starts with Entry 0 to Entry 19; scrolling to within 50 px of
 * the bottom adds 20 more after 100 ms. The built-ins are replaced in the last lines because the
 * page must finish its own setup first; grow() uses a plain loop and still works afterwards.
 */
const crowded = `<nav><a href="/">Home</a> <a href="/invoices">Invoices</a> <a href="mailto:help@reader.test">Write to us</a></nav>
  <h1>Customers</h1>
  <p id="said" role="status">Nothing done.</p>
  <table><tr><th>Name</th><th>Balance</th><th></th></tr>${rows.join("")}</table>
  <table><tr><th></th><th>Mon</th><th>Tue</th></tr>${customers.map((name) => `<tr><th>${name}</th>${["Mon", "Tue"].map((day) => `<td><button onclick="say('${name} on ${day}')">Early</button></td>`).join("")}</tr>`).join("")}</table>
  <button role="switch" aria-checked="true" aria-label="Newsletter">On</button> <a href="#order" onclick="say('Order 90417')">90417</a>
  <input aria-label="Remark" oninput="say(this.value)"> <button>Remark</button>
  <form onsubmit="return false">
    <input name="childNodes" placeholder="Search"><input name="localName" type="hidden"><input name="parentNode" type="hidden">
    <label>Country <select>${countries.join("")}</select></label>
    <label>Password <input id="password" type="text" name="user_password" value="correct horse"></label>
    <label>Code from your phone <input autocomplete="one-time-code" value="481516"></label>
  </form>
  <img name="body" alt="" width="1" height="1">
  <div id="memo" contenteditable="true" aria-label="Memo" style="min-height:40px;border:1px solid">Old memo</div>
  <div role="combobox" aria-label="Colour" aria-expanded="false" tabindex="0" id="colour" style="width:120px">Any colour</div>
  <div role="listbox" id="colours" hidden><div role="option">Red</div><div role="option">Green</div></div>
  <div id="plain">Plain words that listen</div>
  <button hidden>Never seen</button>
  <p style="width:200px"><button style="width:120px;height:60px">Agree</button> <a href="/terms">Read the terms of the mill</a></p>
  <div style="position:relative;width:200px;height:40px"><button style="width:200px;height:40px">Underneath</button><div style="position:absolute;inset:0;background:#ddd">On top</div></div>
  <iframe src="/inner" width="400" height="220"></iframe>
  <iframe src="http://pay.test/" width="400" height="160"></iframe>
  <sealed-card></sealed-card>
  <button onclick="say('Named ' + prompt('Call it what?', 'Ana'))">Name it</button>
  <ul id="feed"></ul>
  <script>
    customElements.define("sealed-card", class extends HTMLElement {
      constructor() {
        super();
        this.attachShadow({ mode: "closed" }).innerHTML = "<sealed-button></sealed-button>";
      }
    });
    customElements.define("sealed-button", class extends HTMLElement {
      constructor() {
        super();
        const button = Object.assign(document.createElement("button"), { textContent: "Break the seal", onclick: () => say("Seal broken") });
        this.attachShadow({ mode: "closed" }).append(button);
      }
    });
    const say = (text) => (document.getElementById("said").textContent = text);
    document.getElementById("plain").addEventListener("click", () => say("Heard it"));
    const colours = document.getElementById("colours");
    document.getElementById("colour").onclick = () => (colours.hidden = !colours.hidden);
    colours.onclick = (event) => { document.getElementById("colour").textContent = event.target.textContent; colours.hidden = true; };
    const feed = document.getElementById("feed");
    const grow = () => { for (let more = 0; more < 20; more++) feed.append(Object.assign(document.createElement("li"), { textContent: "Entry " + feed.childElementCount })); };
    addEventListener("scroll", () => { if (innerHeight + scrollY > document.documentElement.scrollHeight - 50) setTimeout(grow, 100); });
    grow();
    Array.prototype.map = Array.prototype.filter = JSON.stringify = () => { throw new Error("Not for you"); };
    Element.prototype.getBoundingClientRect = () => ({});
  </script>`;

/** Draws all its rows anew, again and again. */
const live = `<ul></ul><p id="said"></p><script>
  const say = (name) => (document.getElementById("said").textContent = "Followed " + name);
  let seconds = 0;
  const draw = () => {
    seconds++;
    document.querySelector("ul").innerHTML = ["Ann", "Bob"].map((name) => "<li>" + name + ", " + seconds + " s ago <button onclick=\\"say('" + name + "')\\">Follow</button></li>").join("");
  };
  draw();
  setInterval(draw, 700);
</script>`;

/** One customer after the other in the same fields. It reacts to what is typed. */
const customer = `<h1>Payroll</h1><p id="name">Ann Miller</p><p id="hint">Nothing changed</p><p style="color:#fff">Words for robots only</p>
  <label>Salary <input id="salary"></label><label>Town <input></label><label>Open <select id="open"><option>Payroll<option value="/">Customers</select></label>
  <button onclick="document.getElementById('name').textContent = 'Bob Stone'; document.getElementById('salary').value = ''">Next</button>
  <script>
    addEventListener("input", ({ target }) => (document.getElementById("hint").textContent = "Changed to " + target.value));
    document.getElementById("open").onchange = ({ target }) => (location.href = target.value);
  </script>`;

/** Its own fields for days and the like, rules that only the browser knows, and answers that come a moment late. */
const appointment = `<h1>Appointments</h1><p id="said" role="status">Nothing booked</p>
  <form onsubmit="said.textContent = 'Booked ' + [...new FormData(this).values()].join(' '); return false">
    <label>Day <input type="date" name="day" min="2026-12-25" required></label><div id="times"></div>
    <label>Begin <input type="time" name="begin"></label><label>Size <input type="range" name="size" max="5"></label>
    <label>Colour <input type="color" name="colour"></label><label>People <input name="people"></label><label>Hours <input type="number" step="any" name="hours"></label><button>Book</button>
  </form>
  <details><summary>Prices</summary>10 $</details>
  <label>Plan <input type="file"></label>
  <label>Sort by <select id="order"><option>Name<option>Price</select></label><p id="offers">Ahorn 9 $, Birch 5 $</p>
  <script>
    document.querySelector("[name=day]").onchange = () => {
      times.innerHTML = "<p>Loading free times…</p>";
      setTimeout(() => (times.innerHTML = "<p>Free times</p><button type=button>Morning</button>"), 1500);
    };
    order.onchange = () => setTimeout(() => (offers.textContent = "Birch 5 $, Ahorn 9 $"), 400);
  </script>`;

/**
 * Takes the number of elements wanted inside the body, not the number of lines. Each entry makes
 * five (div, p, b, a, i), so 2000 elements give 400 entries, numbered 0 to 399.
 */
export function longPage(elements: number): string {
  const entry = (index: number) => `<div><p>Line <b>${index}</b></p><a href="/${index}">Open ${index}</a> <i>new</i></div>`;
  // The 5 must match the tags in entry. Array.from drops a fraction: 12 elements ask for 2.4
  // entries and get 2, and fewer than 5 give an empty body.
  return page("Long", Array.from({ length: elements / 5 }, (_, index) => entry(index)).join(""));
}

/** Everything that makes a page hard to read, on one. */
export const reader: Handler = (request, response) => {
  response.setHeader("Content-Type", "text/html; charset=utf-8");
  // The whole URL is compared, query string included, so "/inner?x=1" would get the customers page
  // instead.
  if (request.url === "/inner") return void response.end(page("Inner", `<p>Inner words</p><iframe src="http://pay.test/deep" width="300" height="120"></iframe>`));
  // "Next" changes the name and empties the salary in the same elements. A value set by script
  // fires no input event, so the hint keeps its last text.
  if (request.url === "/customer") return void response.end(page("Payroll", customer));
  // A chosen day shows a loading line first and the "Morning" button 1.5 s later. The scripts
  // reach said, times, order and offers as globals named by their ids, so renaming an id breaks
  // them. Booking lists the form's values in the order of its fields.
  if (request.url === "/appointment") return void response.end(page("Appointments", appointment));
  // Each draw replaces the list's HTML every 700 ms, so a button found before a draw is no longer
  // in the document after it.
  if (request.url === "/live") return void response.end(page("Live", live));
  // "/many-2000" gives 2000. A path without a match gives 0, which is falsy and so falls through
  // to the customers page, as "/many-0" does.
  const elements = Number(/^\/many-(\d+)/.exec(request.url ?? "")?.[1] ?? 0);
  if (elements) return void response.end(longPage(elements));
  response.end(page("Customers", crowded));
};

/** A part of another site's pages. */
export const payment: Handler = (request, response) => {
  // The name goes into both the label and the button, so the nested frame ("Pay with Voucher") can
  // be told from the one on the crowded page ("Pay with Card holder").
  const name = request.url === "/deep" ? "Voucher" : "Card holder";
  response.setHeader("Content-Type", "text/html; charset=utf-8");
  response.end(page("Payment", `<label>${name} <input id="field"></label><button onclick="document.getElementById('paid').textContent = 'Paid by ' + document.getElementById('field').value">Pay with ${name}</button><p id="paid"></p>`));
};
