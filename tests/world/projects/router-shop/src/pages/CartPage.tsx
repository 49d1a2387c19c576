/*
 * Shows a cart that holds each product once, with its total. Paying just sets state in this
 * component, so the thanks are gone after a reload.
 */
import { useState } from "react";
import { Button } from "@/components/Button";
import { products } from "../lib/prices";
import { CartTotal } from "./CartTotal";

export function CartPage() {
  const [isPaid, setIsPaid] = useState(false);
  return (
    <section>
      <h1>Your cart</h1>
      <CartTotal chosen={products} />
      <Button label="Pay" onClick={() => setIsPaid(true)} />
      {isPaid && <output>Thank you!</output>}
    </section>
  );
}
