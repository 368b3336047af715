import type { Point, Rectangle } from './desktop'

/** Whether a point is in a rectangle. The right and the lower edge belong to what is beside it. */
export const isInside = ({ x, y }: Point, box: Rectangle) =>
  x >= box.x && x < box.x + box.width && y >= box.y && y < box.y + box.height
