import { useState } from 'react'
import type { TelemetryInsights } from '../../../server/types/telemetry'
import { Card } from '../../kit/card'
import { Choice } from '../shared/choice'
import { EmptyWindowNote, ValueShareTable } from './insight-widgets'
import styles from './insights.module.css'

const usualKey = 'graphics.overall'

export function GameSettingsPanel({ settings }: Pick<TelemetryInsights, 'settings'>) {
  const [picked, setPicked] = useState<string | null>(null)
  const keys = [...new Set(settings.map(({ key }) => key))].sort()
  const shown = [picked, usualKey].find(key => key !== null && keys.includes(key)) ?? keys[0]

  return (
    <Card
      title="Game settings"
      description="What each install last ran the game with. The dozen most common values per setting."
    >
      {shown === undefined ? (
        <EmptyWindowNote />
      ) : (
        <>
          <div className={styles.setting}>
            <Choice
              aria-label="Setting"
              value={shown}
              options={keys.map(key => ({ value: key, label: key }))}
              onChange={setPicked}
            />
          </div>
          <ValueShareTable rows={settings.filter(({ key }) => key === shown)} unit="Value" />
        </>
      )}
    </Card>
  )
}
