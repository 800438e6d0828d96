/** Who else plays in this world. They have no login, but names, ids and a level of play. */
type Person = {
  id: string
  displayName: string
  handicap: number
}

const names: [name: string, handicap: number][] = [
  ['Maren Holt', 1.2],
  ['Theo Brandt', 0.4],
  ['Ines Varga', 2.8],
  ['Callum Reyes', 3.1],
  ['Yuki Arai', 3.9],
  ['Odile Marchetti', 4.4],
  ['Sam Okafor', 5],
  ['Lena Fisk', 5.6],
  ['Bruno Salgado', 6.3],
  ['Priya Nair', 6.8],
  ['Jonas Ek', 7.7],
  ['Wren Castellano', 8.1],
  ['Tomasz Zielny', 8.9],
  ['Aoife Dunne', 9.2],
  ['Marcus Whitlow', 9.8],
  ['Noor Haddad', 10.4],
  ['Felix Umber', 11],
  ['Greta Solheim', 11.7],
  ['Dario Conti', 12.5],
  ['Hana Petrov', 13.3],
  ['Elliot Marsh', 14.1],
  ['Zofia Lind', 14.8],
  ['Kwame Asare', 15.5],
  ['Rosalind Pike', 16.2],
  ['Mateo Quill', 17.4],
  ['Ingrid Falk', 18.6],
  ['Oscar Tannenbaum-Whitfield', 19.3],
  ['Bea Lowry', 20.8],
  ['Viktor Sand', 22.5],
  ['Amina Yusuf', 24],
  ['Ned Carrow', 26.1],
  ['Lucia Ferro', 28.9],
  ['Gus', 31.4],
  ['Pernille Østergård', 33],
]

export const people: Person[] = names.map(([displayName, handicap], index) => ({
  id: `person-${index + 1}`,
  displayName,
  handicap,
}))
