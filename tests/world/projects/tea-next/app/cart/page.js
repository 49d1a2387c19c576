"use client";
import { useState } from "react";

/**
 * Posts an order for tea 1 on each click and shows the number from the answer, which the orders
 * route takes from the length of its list.
 */
export default function Cart() {
  const [told, setTold] = useState("");
  const order = async () => {
    const answer = await fetch("/api/orders", { method: "POST", body: JSON.stringify({ tea: 1 }) });
    const { number } = await answer.json();
    setTold(`Your order is number ${number}.`);
  };
  return <main><h1>Cart</h1><button onClick={order}>Order now</button><p>{told}</p></main>;
}
