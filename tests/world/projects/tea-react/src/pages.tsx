/*
 * Holds the pages of a tea shop that has no server: the teas are fixed here and the cart lives in
 * localStorage. Product writes the cart to the storage, while Cart reads the copy made when the
 * document loaded. That works because moving between pages by a link loads the document anew.
 */
import { useState } from "react";

const teas = [{ id: 1, name: "Sencha", price: 9 }, { id: 2, name: "Assam", price: 7 }, { id: 3, name: "Rooibos", price: 6 }];
/**
 * Holds tea ids, one entry per tea added. Before the first one the storage gives null, and the
 * cart is an empty list.
 */
const cart: number[] = JSON.parse(localStorage.getItem("cart") ?? "[]");

export function Home() {
  const [isDark, setIsDark] = useState(false);
  return (
    <main className={isDark ? "dark" : ""}>
      <h1>Tea for you</h1>
      <button onClick={() => setIsDark(!isDark)}>Dark</button>
      <button onClick={() => navigator.clipboard.writeText(location.href)}>Copy the address</button>
      <p>New here? <a href="/teas">See our teas</a>.</p>
    </main>
  );
}

export function Teas() {
  const [wanted, setWanted] = useState("");
  // Both sides are lowercased, so "SS" finds Assam.
  const shown = teas.filter(({ name }) => name.toLowerCase().includes(wanted.toLowerCase()));
  return (
    <main>
      <h1>Our teas</h1>
      <input placeholder="Find a tea" value={wanted} onChange={({ target }) => setWanted(target.value)} />
      {shown.map(({ id, name, price }) => <article key={id}><h2>{name}</h2><p>€{price}</p><a href={`/teas/${id}`}>Details</a></article>)}
    </main>
  );
}

export function Product() {
  // "/teas/2" splits into "", "teas" and "2", hence index 2. Text that isn't a number becomes NaN,
  // which equals no id and so leads to Missing.
  const id = Number(location.pathname.split("/")[2]);
  const tea = teas.find((one) => one.id === id);
  const [isIn, setIsIn] = useState(false);
  // Comes after useState, since hooks must run in the same order in each render.
  if (!tea) return <Missing />;
  const add = () => {
    localStorage.setItem("cart", JSON.stringify([...cart, id]));
    setIsIn(true);
  };
  return <main><h1>{tea.name}</h1><p>€{tea.price}</p><button onClick={add}>Add to cart</button>{isIn && <p>It is in your cart.</p>}</main>;
}

export function Cart() {
  const [isOrdered, setIsOrdered] = useState(false);
  const order = () => {
    // For the cart [1, 3] this is 9 + 6 = 15. An id that no tea has any more counts as 0.
    const total = cart.reduce((sum, id) => sum + (teas.find((tea) => tea.id === id)?.price ?? 0), 0);
    if (confirm(`Order for €${total}?`)) setIsOrdered(true);
  };
  if (isOrdered) return <main><h1>Thank you</h1></main>;
  return <main><h1>Cart</h1><p>{cart.length} teas</p>{cart.length > 0 && <button onClick={order}>Order now</button>}</main>;
}

export function Contact() {
  const [answer, setAnswer] = useState("");
  const send = (event: React.FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    // The keys are the name attributes of the fields, so renaming the input breaks the greeting.
    const { name } = Object.fromEntries(new FormData(event.currentTarget));
    setAnswer(`Thank you, ${String(name)}.`);
  };
  return (
    <main>
      <h1>Contact</h1>
      <form onSubmit={send}>
        <label>Name <input name="name" required /></label> <label>Mail <input name="mail" type="email" required /></label>
        <label>Your question <textarea name="question" /></label> <button>Send</button>
      </form>
      <p>{answer}</p>
    </main>
  );
}

/**
 * Serves both unknown addresses and ids that no tea has.
 */
export function Missing() {
  return <main><h1>There is no page {location.pathname}</h1></main>;
}
