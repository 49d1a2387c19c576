/*
 * Serves small pages picked by exact URL, whose inline scripts react to typing, clicking,
 * hovering, dragging and dropping. What a hand does changes the page in the browser, and the
 * outcome can be read from its text or fields. Two helpers are shared while the pages are built:
 * editor gives an editable block, and told a status line with the say function that inline
 * handlers call.
 */
import type { Handler } from "../serve.ts";

/**
 * In /editors one such block lands in a script string in single quotes, so there lines and label
 * must hold neither a single quote nor a line break.
 */
const editor = (lines: string, label: string) => `<div contenteditable aria-label="${label}" style="min-height:40px">${lines}</div>`;
/**
 * The browser makes an element with an id reachable as a global, which is how said is found. say
 * is declared for the whole page, so handlers above this text, as in /by-owner, can call it: they
 * run later, when a person acts.
 */
const told = "<p id=said role=status>Nothing yet.</p><script>const say = (text) => { said.textContent = text; };</script>";

/** Small pages that take what a person's hands do, each in the way of some larger program. */
const pages: Record<string, string> = {
  "/editors": `${editor("<p><br></p><p>On 4 May, Bob wrote:</p><blockquote>Are the lamps ready?</blockquote>", "Answer")}
    <shadow-editor></shadow-editor>
    <iframe srcdoc="<body contenteditable aria-label=Framed><p>old</p></body>"></iframe>
    <script>customElements.define("shadow-editor", class extends HTMLElement {
      constructor() { super(); this.attachShadow({ mode: "open" }).innerHTML = '${editor("<p>old</p>", "Shadow")}'; }
    });</script>`,
  "/login": `<body style="margin:0;overflow:hidden"><div style="position:absolute;top:80px;left:20px">
    <form onsubmit="document.body.textContent = 'Welcome, ' + user.value; return false">
    <label>Username <input id="user"></label><label>Password <input type="password"></label><input type="submit" value="Login"></form></div>`,
  "/new-password": `<h1>Set a password</h1><form onsubmit="const [one, other] = this.querySelectorAll('input');
    if (one.value && one.value === other.value) document.body.textContent = 'Password set'; return false">
    <input type="password" placeholder="Password"><input type="password" placeholder="Confirm password"><button>OK</button></form>`,
  "/by-owner": `<label>Select files… <input type="file" hidden></label> <button onclick="chooser.click()">Upload</button><input type="file" id="chooser" hidden>
    <div draggable="true" id="node" ondragstart="event.dataTransfer.setData('text', 'inject')">inject</div><div style="cursor:grab">debug</div>
    <div id="canvas" style="height:200px;background:#eee" ondragover="event.preventDefault()" ondrop="say('Dropped ' + event.dataTransfer.getData('text'))">Canvas</div>${told}`,
  "/menus": `<style>nav { position: relative; width: 80px; } nav div { display: none; position: absolute; width: 300px; height: 90px; background: #ccc; }
    nav:hover div { display: block; } input { position: absolute; opacity: 0; width: 0; }</style>
    <nav><button onclick="say('Posts')">Posts</button><div>All posts</div></nav>
    <p><label><input type="checkbox" onchange="say('Subscribed')"><b>☐</b> Newsletter</label></p>${told}`,
  "/cells": `<div tabindex="0" style="height:300px"><div style="display:flex;gap:60px"><span>24 June</span><span>Power Company</span><span>47.47</span></div>
    <div style="display:flex;gap:60px"><span>25 June</span><span>Mill</span><span>5.00</span></div>
    <div style="display:flex;gap:60px"><span>26 June</span><span>Bakery</span><span>5.00</span></div></div>
    <script>onclick = ({ target }) => {
      if (target.localName !== "span") return;
      const field = Object.assign(document.createElement("input"), { value: target.textContent, onblur: () => (target.textContent = field.value) });
      target.replaceChildren(field);
      field.focus();
    };</script>`,
  "/rows": `<table><tr><th>Date<th>Payee<th>Amount<tr>${'<td tabindex="0" onfocus="edit(this)">&nbsp;'.repeat(3)}</table>${told}
    <script>function edit(cell) { if (cell.tabIndex === 0) { cell.tabIndex = -1; cell.innerHTML = "<input>"; cell.firstChild.focus(); } }
    onkeydown = ({ key }) => { if (key === "Enter") say(Array.from(document.querySelectorAll("input"), ({ value }) => value).join(" | ")); };</script>`,
  "/once": `<p id="state">Connecting…</p><script>const others = new BroadcastChannel("open");
    others.onmessage = ({ data }) => { if (data === "Who is there?") others.postMessage("I am"); else clearTimeout(start); };
    const start = setTimeout(() => (state.textContent = "404 payments"), 200);
    others.postMessage("Who is there?");</script>`,
};

export const hands: Handler = (request, response) => {
  response.setHeader("content-type", "text/html; charset=utf-8");
  // An unknown path, or a known one with a query, still gets status 200, with a title and an empty
  // body.
  response.end(`<!doctype html><title>${request.url}</title>${pages[request.url ?? ""] ?? ""}`);
};
