import { type ReactNode, useState } from 'react'
import { Badge } from './badge'
import { Button } from './button'
import { Card } from './card'
import { Checkbox, Switch } from './checkbox'
import { Dialog } from './dialog'
import { EmptyState } from './empty-state'
import { ErrorState } from './error-state'
import { Field } from './field'
import { FormInput, FormTextarea } from './form-input'
import styles from './kit-page.module.css'
import { Skeleton, Spinner } from './loading'
import { Menu, MenuDivider, MenuItem, MenuLabel } from './menu'
import { Notice } from './notice'
import { PageHeader } from './page-header'
import { Progress } from './progress'
import { Table } from './table'
import { Tabs } from './tabs'
import { Tooltip } from './tooltip'

const colours = {
  Grounds: ['ground', 'control', 'surface', 'raised', 'divider', 'strong-border'],
  Text: ['text', 'text-muted', 'text-subtle', 'link'],
  States: ['accent', 'warning', 'danger', 'danger-fill'],
}

const rounds = [
  { course: 'Harbour Links', date: '12 May', score: 74, toPar: '+2' },
  { course: 'Old Quarry, North Nine', date: '9 May', score: 38, toPar: '+2' },
  { course: 'Pinewood Municipal', date: '2 May', score: 81, toPar: '+10' },
]

/** Every shared control in its states, to look at while building pages. */
export default function KitPage() {
  return (
    <main className={styles.page}>
      <PageHeader
        title="Controls"
        description="What every page is made of. Walk through it with the Tab key, too."
        actions={
          <>
            <Button>Second choice</Button>
            <Button variant="primary">First choice</Button>
          </>
        }
      />
      <Section title="Buttons">
        <div className={styles.row}>
          <Button variant="primary" size="lg">
            Play Harbour Links
          </Button>
          <Button variant="primary">Install</Button>
          <Button>Check for updates</Button>
          <Button variant="quiet">Skip</Button>
          <Button variant="danger">Delete build</Button>
          <Button asChild>
            <a href="#type">Look at the type</a>
          </Button>
        </div>
        <div className={styles.row}>
          <Button size="sm" variant="primary">
            Small
          </Button>
          <Button size="sm">Small</Button>
          <Button variant="primary" disabled>
            Signing in…
          </Button>
          <Button disabled>Not now</Button>
          <Tooltip text="Opens the folder the game is installed in">
            <Button variant="quiet">Hover for a tooltip</Button>
          </Tooltip>
          <MenuExample />
        </div>
      </Section>
      <Section title="Fields">
        <div className={styles.columns}>
          <Field label="Email" hint="We send a link to confirm it.">
            <FormInput type="email" placeholder="you@example.com" />
          </Field>
          <Field label="Display name" error="Another player has this name.">
            <FormInput defaultValue="Fairway Fred" />
          </Field>
          <Field label="Install folder" hint="Quit the game to change this.">
            <FormInput disabled defaultValue="/home/fred/Games/Tesk Golf" />
          </Field>
          <Field label="Notes">
            <FormTextarea rows={3} placeholder="What should other players know?" />
          </Field>
          <div className={styles.choices}>
            <Checkbox label="Remember me" defaultChecked />
            <Checkbox label="Ignore this shot" hint="It stays saved but counts nowhere." />
            <Checkbox label="Not yours to change" disabled />
          </div>
          <div className={styles.choices}>
            <Switch label="Start with the computer" defaultChecked />
            <Switch label="Beta releases" hint="New things first, sometimes broken." />
            <Switch label="Not available here" disabled />
          </div>
        </div>
      </Section>
      <div className={styles.columns}>
        <Card
          title="Game"
          description="Version 1.4.0 is ready to install."
          actions={<Badge tone="warning">Update</Badge>}
        >
          <Progress label="Downloading the game" percent={62} />
          <p className={styles.note}>1.9 of 3.1 GB, about 4 minutes left</p>
          <Progress label="Checking files" />
          <Progress label="Finished" percent={100} tone="done" thin />
          <div className={styles.row}>
            <Button size="sm">Pause</Button>
            <Button size="sm" variant="quiet">
              Cancel
            </Button>
          </div>
        </Card>
        <Card title="Badges and notices">
          <div className={styles.row}>
            <Badge>Practice facility</Badge>
            <Badge tone="accent">Published</Badge>
            <Badge tone="info">Info</Badge>
            <Badge tone="success">18 holes playable</Badge>
            <Badge tone="warning">9 holes playable</Badge>
            <Badge tone="danger">0 holes playable</Badge>
          </div>
          <Notice tone="success">Account created. You can sign in now.</Notice>
          <Notice tone="warning">
            Please confirm your email before signing in
            <Button size="sm">Resend confirmation email</Button>
          </Notice>
          <Notice tone="danger">The server did not answer.</Notice>
        </Card>
      </div>
      <div className={styles.columns}>
        <Card title="Recent rounds">
          <TabsExample />
        </Card>
        <Card title="Dialogs">
          <p className={styles.note}>A dialog gives the focus back to the button that opened it.</p>
          <DialogExample />
        </Card>
      </div>
      <div className={styles.columns}>
        <Card>
          <EmptyState
            title="No rounds yet"
            action={<Button variant="primary">Find a course</Button>}
          >
            Rounds you play show up here, with every shot.
          </EmptyState>
        </Card>
        <Card>
          <ErrorState title="Your rounds could not be loaded" onRetry={() => {}}>
            The server did not answer. Your rounds are safe.
          </ErrorState>
        </Card>
        <Card title="Loading">
          <Skeleton />
          <div className={styles.row}>
            <Spinner /> <span className={styles.note}>Looking for courses near you</span>
          </div>
        </Card>
      </div>
      <Section title="Type" id="type">
        <h1>Thirty-six holes before dark</h1>
        <h2>The front nine plays into the wind</h2>
        <h3>Greens are fast today</h3>
        <p>Body text, for reading. It has room to breathe and stays under sixty-five letters.</p>
        <p className={styles.note}>Small text, for what comes second. 0123456789</p>
      </Section>
      <Section title="Colours">
        {Object.entries(colours).map(([group, names]) => (
          <div key={group} className={styles.row}>
            {names.map(name => (
              <div key={name} className={styles.colour}>
                <div style={{ background: `var(--${name})` }} />
                {name}
              </div>
            ))}
          </div>
        ))}
      </Section>
    </main>
  )
}

function Section({ title, id, children }: { title: string; id?: string; children: ReactNode }) {
  return (
    <section className={styles.section} id={id}>
      <h2>{title}</h2>
      {children}
    </section>
  )
}

function MenuExample() {
  return (
    <Menu trigger={<Button>Actions</Button>}>
      <MenuLabel>Harbour Links</MenuLabel>
      <MenuItem>Open in the studio</MenuItem>
      <MenuItem disabled>Publish</MenuItem>
      <MenuDivider />
      <MenuItem danger>Delete…</MenuItem>
    </Menu>
  )
}

function TabsExample() {
  const [tab, setTab] = useState<'rounds' | 'practice' | 'events'>('rounds')
  return (
    <Tabs
      label="Kind of round"
      value={tab}
      onChange={setTab}
      tabs={[
        {
          id: 'rounds',
          label: 'Rounds',
          content: (
            <Table>
              <thead>
                <tr>
                  <th>Course</th>
                  <th>Played</th>
                  <th data-number>Score</th>
                  <th data-number>To par</th>
                </tr>
              </thead>
              <tbody>
                {rounds.map(round => (
                  <tr key={round.course}>
                    <th scope="row">{round.course}</th>
                    <td>{round.date}</td>
                    <td data-number>{round.score}</td>
                    <td data-number>{round.toPar}</td>
                  </tr>
                ))}
              </tbody>
            </Table>
          ),
        },
        { id: 'practice', label: 'Practice', content: <EmptyState title="No practice yet" /> },
        { id: 'events', label: 'Events', disabled: true, content: null },
      ]}
    />
  )
}

function DialogExample() {
  const [open, setOpen] = useState(false)
  const close = () => setOpen(false)
  return (
    <div className={styles.row}>
      <Button onClick={() => setOpen(true)}>Open a dialog</Button>
      <Dialog
        open={open}
        title="Name this course"
        onClose={close}
        footer={
          <>
            <Button onClick={close}>Cancel</Button>
            <Button variant="primary" onClick={close}>
              Save
            </Button>
          </>
        }
      >
        <p>Other players find it by this name.</p>
        <Field label="Name">
          <FormInput defaultValue="Harbour Links" />
        </Field>
      </Dialog>
    </div>
  )
}
