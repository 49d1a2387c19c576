/*
 * Serves one complete page with a table of orders and a form for a note. Any GET gets the same
 * page, whatever its path, and a POST gets a short confirmation while the note itself is not kept.
 * The page brings its own document and styles and doesn't use the shared page function.
 */
import type { Handler } from "../serve.ts";

/**
 * Number, customer, goods, due text and state. The due text is never compared with a date: "late"
 * is set by hand, and an empty state means on time.
 */
const orders = [
  ["1041", "Ana Reyes", "Sencha, 2 × 100 g", "Due Dec 21", "late"],
  ["1042", "Bo Lind", "Assam, 500 g", "Due Dec 29", ""],
  ["1043", "Café Marlow", "House blend, 3 kg", "Due Dec 22", "late"],
  ["1044", "Ida Kessler", "Jasmine pearls, 50 g", "Due Dec 30", ""],
  ["1045", "Tom Okafor", "Rooibos, 250 g", "Due Dec 31", ""],
];

/**
 * An empty state yields an empty last cell, while 1041 gets the "Late" mark. The parser closes the
 * cells and rows that have no end tag.
 */
const orderRows = orders.map(([number, name, what, due, state]) =>
  `<tr class="${state}"><td>${number}<td><b>${name}</b><br><small>${what}</small><td>${due}<td>${state && "<mark>Late</mark>"}`).join("");

/** A small business at work, for the picture in the README. */
export const tea: Handler = (request, response) => {
  response.setHeader("Content-Type", "text/html; charset=utf-8");
  if (request.method === "POST") return void response.end("<p>Sent.");
  response.end(`<!doctype html>
<html lang="en">
<meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>Orders · Hill Street Tea</title>
<style>
  body { margin: 0; font: 15px/1.45 system-ui, sans-serif; color: #23302a; background: #f5f4ee; }
  header { padding: 18px 24px; color: #fff; background: #2f5d46; font-weight: 600; font-size: 18px; }
  main { padding: 8px 24px 24px; }
  table { width: 100%; border-collapse: collapse; background: #fff; border-radius: 8px; overflow: hidden; }
  td { padding: 10px 12px; border-bottom: 1px solid #e8e6dc; }
  small { color: #6d776f; }
  mark { padding: 2px 8px; border-radius: 9px; color: #8a3413; background: #fbe3d6; font-size: 13px; }
  h2 { margin: 24px 0 8px; font-size: 17px; }
  form { display: grid; gap: 8px; }
  input, textarea, button { font: inherit; padding: 9px 12px; border: 1px solid #cfd2c8; border-radius: 6px; }
  button { justify-self: start; color: #fff; background: #2f5d46; }
</style>
<header>Hill Street Tea</header>
<main>
  <section>
    <h1>Orders</h1>
    <table>${orderRows}</table>
  </section>
  <article>
    <h2>Write to a customer</h2>
    <form method="post" action="/notes">
      <input name="to" aria-label="To" placeholder="To">
      <textarea name="note" aria-label="Note" rows="3" placeholder="Note"></textarea>
      <button>Send the note</button>
    </form>
  </article>
</main>`);
};
