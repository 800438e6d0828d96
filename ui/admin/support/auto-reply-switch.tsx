import { useQueryClient } from '@tanstack/react-query'
import { supportApi } from '../../frame/api/server'
import { ReadState } from '../../frame/read-state'
import { useWrite } from '../../frame/use-write'
import { Checkbox } from '../../kit/checkbox'
import { showToast } from '../../kit/toast'
import { supportSettingsKey, useSupportSettings } from './support-queries'

export function AutoReplySwitch() {
  const cache = useQueryClient()
  const settings = useSupportSettings()
  const change = useWrite({
    write: (autoReply: boolean) => supportApi.adminUpdateSettings({ autoReply }),
    stale: [supportSettingsKey],
    onSaved(_, changed) {
      cache.setQueryData(supportSettingsKey, changed)
      showToast(`Automated replies are ${changed.autoReply ? 'on' : 'off'}`, 'success')
    },
  })
  const isOn = settings.data?.autoReply ?? false

  return (
    <>
      <Checkbox
        label="Automated first reply"
        title="Turn the automated first reply to new conversations on or off"
        hint={
          settings.data &&
          (isOn
            ? 'On: every new conversation gets an automated reply the moment it arrives, saying it is automated and pointing to Discord.'
            : 'Off: nothing is sent by itself. Use Draft reply in each conversation, read it and send it.')
        }
        checked={isOn}
        disabled={!settings.data || change.isPending}
        onChange={event => change.mutate(event.target.checked)}
      />
      {!settings.data && (
        <ReadState read={settings} failed="Whether it is on couldn't be loaded." />
      )}
    </>
  )
}
