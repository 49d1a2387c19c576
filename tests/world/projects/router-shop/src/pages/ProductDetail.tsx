/*
 * Looks up the product by the id in the address, and says "Sold out" for an unknown one. The
 * route's lazy loader needs the export name Component.
 */
import { useParams } from "react-router";
import { Button } from "@/components/Button";
import { products } from "@/lib/prices";

export function Component() {
  const { id } = useParams();
  const product = products.find((one) => one.id === id);
  return (
    <section>
      <h1>{product?.name ?? "Sold out"}</h1>
      <Button label="Add to cart" />
    </section>
  );
}
