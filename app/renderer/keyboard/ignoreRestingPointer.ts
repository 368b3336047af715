/** Marks the page while its user works by key. A pointer that only rests there then keeps nothing open. */
export const ignoreRestingPointer = () => {
  const { documentElement } = document
  addEventListener('keydown', () => documentElement.toggleAttribute('data-by-key', true), {
    capture: true,
  })
  addEventListener('pointermove', () => documentElement.removeAttribute('data-by-key'))
}
