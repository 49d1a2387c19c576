import type { Handler } from "../serve.ts";

const quoted = "<p>On 4 May 2027, Bob wrote:</p><blockquote><p>Are the lamps ready?</p></blockquote>";
const editor = (lines: string, label: string) => `<div contenteditable aria-label="${label}" style="min-height:40px">${lines}</div>`;
const told = "<p id=said role=status>Nothing yet.</p><script>const say = (text) => { said.textContent = text; };</script>";

/** Small pages that take what a person's hands do, each in the way of some larger program. */
const pages: Record<string, string> = {
  "/editors": `${editor("<p>old</p>", "Paragraphs")}${editor("<div>old</div>", "Lines")}${editor("old<br>", "Breaks")}
    <textarea aria-label="Plain">old</textarea>
    <shadow-editor></shadow-editor>
    <iframe srcdoc="<body contenteditable aria-label=Framed><p>old</p></body>"></iframe>
    <script>customElements.define("shadow-editor", class extends HTMLElement {
      constructor() { super(); this.attachShadow({ mode: "open" }).innerHTML = '${editor("<p>old</p>", "Shadow")}'; }
    });</script>`,
  "/mails": `${editor(`<p><br></p>${quoted}`, "Above")}${editor(`${quoted}<p><br></p>`, "Below")}${editor(quoted, "Tight")}
    ${editor("<p>A saying:</p><blockquote>Tea first.</blockquote><p>So it is.</p>", "Article")}
    <textarea aria-label="Plain" rows="6">\n\n\nOn 4 May 2027, Bob wrote:\n&gt; Are the lamps ready?</textarea>
    <textarea aria-label="Signed" rows="6">\n\n\n-- \nAna, Lamp Shop</textarea>`,
  "/login": `<body style="margin:0;overflow:hidden"><div style="position:absolute;top:80px;left:20px">
    <form onsubmit="document.body.textContent = 'Welcome, ' + user.value; return false">
    <label>Username <input id="user"></label><label>Password <input type="password"></label><input type="submit" value="Login"></form></div>`,
  "/new-password": `<h1>Set a password</h1><form onsubmit="const [one, other] = this.querySelectorAll('input');
    said.textContent = one.value && one.value === other.value ? 'Password set' : 'Passwords do not match'; return false">
    <input type="password" placeholder="Password"><input type="password" placeholder="Confirm password"><button>OK</button></form>${told}`,
  "/by-owner": `<label>Select files… <input type="file" hidden></label> <button onclick="chooser.click()">Upload</button><input type="file" id="chooser" hidden>
    <div draggable="true">inject</div><div style="cursor:grab">debug</div><div style="height:300px"></div>`,
  "/presses": `<label>Amount <input id="amount" value="0.00" onblur="setTimeout(() => (saved = amount.value))"></label>
    <button onclick="say('Added ' + saved)">Add</button>
    <button onmousedown="setTimeout(() => this.replaceWith(this.cloneNode(true)), 25)" onclick="say('Saved')">Save</button>
    <button onpointerdown="say('Opened')">Menu</button> <button onmouseup="say('Let go')">Hold</button>
    <div ondblclick="say('Edited')">Name of the file</div>${told}<script>let saved = "0.00";</script>`,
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
  response.end(`<!doctype html><title>${request.url}</title>${pages[request.url ?? ""] ?? ""}`);
};
