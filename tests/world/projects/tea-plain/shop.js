// Tells of the order on a click; #order must exist when this runs.
document.querySelector("#order").addEventListener("click", () => {
  document.querySelector("#told").textContent = "We have your order.";
});
