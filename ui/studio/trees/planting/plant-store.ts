/**
 * The one home of what a player picks and sets among the trees and rocks of a map step, with all that
 * can be done there. What stands on the course comes from the server and the draft.
 */
import { createContext, useContext } from 'react'
import { createValueStore } from '../../../frame/value-store'
import { plantCommands } from './plant-commands'
import {
  bareSite,
  freshPlantTools,
  type PlantSite,
  type PlantState,
  type PlantTools,
  plantStateReader,
} from './plant-state'

export type PlantStore = ReturnType<typeof createPlantStore>

export function createPlantStore(random: () => number = Math.random) {
  const tools = createValueStore(freshPlantTools)
  const shown = createValueStore(bareSite)
  const stateOf = plantStateReader()
  const state = () => stateOf(shown.get(), tools.get())
  const set = (fields: Partial<PlantTools>) => tools.set({ ...tools.get(), ...fields })
  return {
    tools,
    stateOf,
    /** For commands and the layer over the map: with the site that the page showed last. */
    state,
    show: (site: PlantSite) => shown.set(site),
    /** Returns the removal of the listener. */
    subscribe(listener: () => void) {
      const ends = [tools.subscribe(listener), shown.subscribe(listener)]
      return () => {
        for (const end of ends) end()
      }
    },
    set,
    ...plantCommands(state, set, random),
  }
}

/** The state that the page is drawn with, and the store to change it. */
export type Plants = PlantState & { store: PlantStore }

/** For panels, which the map editor then need not draw itself again for. */
export const PlantsContext = createContext<Plants | null>(null)

export function usePlants(): Plants {
  const plants = useContext(PlantsContext)
  if (!plants) throw new Error('usePlants must be used within a PlantsContext')
  return plants
}
