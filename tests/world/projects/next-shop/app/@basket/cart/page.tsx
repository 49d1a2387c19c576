/**
 * Fills the layout's basket slot while the address is /cart.
 */
export default function BasketInCart() {
  return <aside>You are in the cart.</aside>;
}
