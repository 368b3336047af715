/** Hands out things by their numbers, whether they arrive before or after somebody asks for them. */
export const createArrivals = <Thing>() => {
  const places = new Map<number, { thing: Promise<Thing>; arrived: (thing: Thing) => void }>()

  const placeOf = (number: number) => {
    const known = places.get(number)
    if (known) return known
    let arrived = (_thing: Thing) => {}
    const thing = new Promise<Thing>((resolve) => {
      arrived = resolve
    })
    const place = { thing, arrived }
    places.set(number, place)
    return place
  }
  return {
    waitFor: async (number: number) => {
      const thing = await placeOf(number).thing
      places.delete(number)
      return thing
    },
    arrived: (number: number, thing: Thing) => placeOf(number).arrived(thing),
  }
}
