import { useEffect, useRef } from 'react'
import { Button } from '../../kit/button'
import styles from './terrain-sidebar.module.css'

type Props = {
  /** The terrain lies on the tiles of the whole world. */
  isOnWorldTiles: boolean
  isDesktop: boolean
  isFetching: boolean
  isWorking: boolean
  /** The ground is that of a footprint which is still in the draft. */
  isMoved: boolean
  onFetch: () => void
}

/** For terrain without pictures: gets them, and says why they are missing. */
export function TracingImagery(props: Props) {
  const { isOnWorldTiles, isDesktop, isFetching, isWorking, isMoved, onFetch } = props
  const waitsForSubmit = isOnWorldTiles && isMoved
  // The steps after this one wait for it, and it would stand below the edge of the window.
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    place.current?.scrollIntoView({ block: 'nearest' })
  }, [])
  return (
    <div ref={place} className={styles.imagery}>
      <p className={styles.warning}>
        {waitsForSubmit
          ? 'Once this footprint is submitted, the steps after this one wait for its imagery.'
          : 'The steps after this one wait for the imagery.'}
      </p>
      {(isDesktop || isOnWorldTiles) && (
        <Button
          size="sm"
          variant="primary"
          disabled={isFetching || isWorking || waitsForSubmit}
          title={
            isOnWorldTiles
              ? "Fetches the satellite imagery tiles for this course's ground. No survey is downloaded again."
              : "Shades this canvas's stored heightmap and pulls the satellite tiles for it. No survey is downloaded again."
          }
          onClick={onFetch}
        >
          {isFetching ? 'Fetching…' : 'Fetch the tracing imagery'}
        </Button>
      )}
      {waitsForSubmit && (
        <p className={styles.note}>
          Submit the moved footprint first: the imagery is fetched for the submitted footprint.
        </p>
      )}
      <p className={styles.note}>
        {isOnWorldTiles
          ? "This canvas's terrain is on the world tiles, but its imagery tiles are not fetched yet, so the map step would have nothing behind it. Fetching them takes a minute or two; the survey is not downloaded again."
          : `This canvas has terrain but no imagery — it was built before the satellite and hillshade came out of the same run, so the map step would have nothing behind it.${
              isDesktop
                ? ' Fetching it shades the stored heightmap and pulls the tiles; the survey is not downloaded again.'
                : ' The launcher can fetch it, which is where the elevation tools run.'
            }`}
      </p>
    </div>
  )
}
