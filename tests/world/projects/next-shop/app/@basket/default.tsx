/**
 * Leaves the basket slot empty where no page of its own matches.
 */
export default function Basket() {
  return null;
}
