/** A record as it stands now, with what was changed of it here since `before`. */
export function joinValues<Item extends object>(mine: Item, before: Item, now: Item): Item {
  const names = Object.keys(mine) as (keyof Item)[]
  const news = names.filter(name => mine[name] === before[name])
  return { ...mine, ...Object.fromEntries(news.map(name => [name, now[name]])) }
}
