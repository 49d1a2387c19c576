/*
 * Links each product to /products/ and its id, which ProductDetail reads back. The route's lazy
 * loader needs the export name Component.
 */
import { Link } from "react-router";
import { products, showPrice } from "@/lib/prices";

export function Component() {
  return (
    <section>
      <h1>Products</h1>
      <ul>
        {products.map(({ id, name, cents }) => (
          <li key={id}>
            <Link to={`/products/${id}`}>{name}</Link> {showPrice(cents)}
          </li>
        ))}
      </ul>
    </section>
  );
}
