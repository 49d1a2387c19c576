/**
 * Shows the shop's name as the index page of the root route.
 */
export function Home() {
  return <h1>Corner Shop</h1>;
}
