import { startTransition } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '../../frame/auth-provider'
import { useUnsavedGuard } from '../../frame/unsaved-changes'
import { Menu, MenuDivider, MenuItem } from '../../kit/menu'
import { AccountButton, nameOf } from './account-button'
import styles from './account-menu.module.css'

type AccountMenuProps = { defaultOpen: boolean; autoFocus: boolean }

export default function AccountMenu({ defaultOpen, autoFocus }: AccountMenuProps) {
  const { authState, accounts, switchAccount, logout } = useAuth()
  const { confirmLeave } = useUnsavedGuard()
  const navigate = useNavigate()
  const user = authState?.user

  async function leaveFor(path: string, first?: () => unknown) {
    if (!(await confirmLeave())) return
    // Drawn together: the next player's launcher would ask the server for the page that is being left.
    startTransition(() => {
      first?.()
      navigate(path)
    })
  }

  return (
    <Menu
      align="end"
      defaultOpen={defaultOpen}
      trigger={<AccountButton user={user} autoFocus={autoFocus} />}
    >
      <MenuItem
        title="Your rounds, handicap and club distances"
        onSelect={() => leaveFor('/app/stats')}
      >
        Stats
      </MenuItem>
      <MenuItem title="Your player profile and club bag" onSelect={() => leaveFor('/app/profile')}>
        Profile
      </MenuItem>
      <MenuItem
        title="Launcher, game and Plotwright settings"
        onSelect={() => leaveFor('/app/settings')}
      >
        Settings
      </MenuItem>
      {user?.role === 'admin' && (
        <MenuItem
          title="Reviews, events, the support inbox and other admin tools"
          onSelect={() => leaveFor('/app/admin')}
        >
          Admin
        </MenuItem>
      )}
      <MenuDivider />
      {accounts.map(({ user: player }) => {
        const isCurrent = player.id === user?.id
        return (
          <MenuItem
            key={player.id}
            disabled={isCurrent}
            aria-current={isCurrent || undefined}
            className={styles.player}
            title={isCurrent ? 'The account playing now' : 'Switch to this account'}
            onSelect={() => leaveFor('/app/play', () => switchAccount(player.id))}
          >
            <span>
              {nameOf(player)}
              {player.email && <small>{player.email}</small>}
            </span>
          </MenuItem>
        )
      })}
      <MenuDivider />
      <MenuItem
        title="Sign another player in on this computer"
        onSelect={() => leaveFor('/accounts/add')}
      >
        Add account
      </MenuItem>
      <MenuItem
        title="Sign this account out of the launcher"
        onSelect={() => leaveFor('/app/play', logout)}
      >
        {`Sign out ${user?.displayName ?? ''}`.trim()}
      </MenuItem>
    </Menu>
  )
}
