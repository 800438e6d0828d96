// @vitest-environment happy-dom
import { act, type ReactNode, useState } from 'react'
import { expect, test, vi } from 'vitest'
import type { FakeAnswers } from '../../../bridge/fake-bridge'
import type { HostJob } from '../../../bridge/types/host-job'
import type { EngineDetection } from '../../../bridge/types/ue5'
import { expiredLogin, forgetRefusedLogin } from '../../frame/password-needed'
import { saveSession } from '../../frame/session'
import { openAt, testAccount } from '../../frame/test-app'
import { UnsavedChangesProvider, useUnsavedGuard } from '../../frame/unsaved-changes'
import Ue5CoursePage from './ue5-course-page'

const projectId = '3f2a9c1b-77aa-4000-8000-000000000001'
/**
 * The name ends in the first eight characters of the project's id.
 */
const plugin = 'Pine_Hill_3f2a9c1b'
const zip = (fileName: string) => ({
  path: `/x/${fileName}`,
  fileName,
  sizeBytes: 5,
  modifiedMs: 1,
})
const engine = { found: true, version: '5.8', patchVersion: 2 } as EngineDetection

/**
 * It has neither an engine version nor a file size, so its row has to fall back to "UE 5.7" and to
 * a dash, which the web app test looks for.
 */
const publishedVersion = {
  id: 'v1',
  versionLabel: '1.1',
  isActive: true,
  platforms: [{ platform: 'Linux', fileName: 'course.zip' }],
  createdAt: '2026-04-01T00:00:00Z',
  hasSourceArchive: false,
}

/**
 * Answers every request in place of the server: a path with "/versions" gets the given versions,
 * any other the course. It returns the list of requests, which grows as they are made.
 */
function serve(versions: object[] = []) {
  const asked: string[] = []
  vi.stubGlobal('fetch', async (input: URL | string, init?: RequestInit) => {
    const path = String(input)
    asked.push(`${init?.method ?? 'GET'} ${path}`)
    if (path.includes('/versions')) return Response.json({ items: versions })
    return Response.json({ course: { id: projectId, title: 'Pine Hill' } })
  })
  return asked
}

/**
 * A machine on which nothing stands in an export's way: the engine is found, Linux is supported,
 * and there is no update to fetch. Tests spread it and replace just the answers they are about.
 */
const project: FakeAnswers = {
  detectEngine: () => engine,
  checkLinuxSupport: () => ({ supported: true, enginePath: null }),
  getInstallState: () => ({ installDir: '', installed: true, installedVersion: '1', fileCount: 1 }),
  checkForUpdate: () => ({
    installedVersion: '1',
    latestVersion: '1',
    hasUpdate: false,
    changedFiles: 0,
    removedFiles: 0,
    downloadBytes: 0,
  }),
  listCourseVersions: () => ({ versions: [{ plugin, versionNumber: 1, createdAt: '' }] }),
  // The first zip is listed under the plugin; the second ends up under "Other exports", a heading
  // that several tests wait for as the sign that the lists are loaded.
  listExports: () => [zip(`${plugin}.zip`), zip(`${plugin}_v2.zip`)],
  listTestInstalls: () => ({ ok: true, target: 'installed', installs: [] }),
}

/**
 * Stands in for the pages around the course page. "Other step" takes the page away or puts it back
 * without a question, while "Leave" goes through the guard for unsaved changes first.
 */
function Guide({ children }: { children: ReactNode }) {
  const [isOpen, setOpen] = useState(true)
  return (
    <UnsavedChangesProvider>
      {isOpen && children}
      <button type="button" onClick={() => setOpen(!isOpen)}>
        Other step
      </button>
      <LeaveButton onLeave={() => setOpen(false)} />
    </UnsavedChangesProvider>
  )
}

function LeaveButton({ onLeave }: { onLeave: () => void }) {
  const { confirmLeave } = useUnsavedGuard()
  // `onLeave` runs only if the guard agrees; a refusal leaves the page where it is.
  const leave = async () => (await confirmLeave()) && onLeave()
  return (
    <button type="button" onClick={leave}>
      Leave
    </button>
  )
}

/**
 * Null for `answers` leaves out the platform and the fake bridge, which makes it the web app.
 * Leaving the argument out gives the desktop app with `project`.
 */
const openPage = (step: 3 | 4, answers: FakeAnswers | null = project, onStep = vi.fn()) =>
  openAt(
    '/',
    <Guide>
      <Ue5CoursePage projectId={projectId} step={step} onStep={onStep} />
    </Guide>,
    { accounts: [testAccount('p')], ...(answers && { platform: 'win32', answers }) },
  )

test('a course that is nowhere yet leads to its first step', async () => {
  serve()
  const onStep = vi.fn()
  // Both lists have to be empty, since a leftover package would be enough to keep the publish list
  // in use.
  const nothing = {
    ...project,
    listCourseVersions: () => ({ versions: [] }),
    listExports: () => [],
  }
  const page = await openPage(4, nothing, onStep)
  await page.shows("This course isn't in UE5 on this machine.")
  expect(page.text()).not.toContain('Published versions')
  await page.click(page.button('Go to Convert'))
  expect(onStep).toHaveBeenCalledWith(1)
  await page.close()
})

test('the web app still lists what was published', async () => {
  serve([publishedVersion])
  const page = await openPage(4, null)
  await page.shows('No exported packages yet.')
  await page.shows('UE 5.7')
  expect(page.text()).toContain('Open this course in the Plotwright desktop app')
  expect(page.text()).toContain('—')
  expect(page.button('Choose zip…').disabled).toBe(true)
  await page.close()
})

test('a second click while the first export is being prepared starts no other', async () => {
  serve()
  // A placeholder until the export is called; from then on it settles that very call.
  let finish = (_result: { ok: boolean; error: string }) => {}
  const page = await openPage(3, {
    ...project,
    // The 30 ms keep the first export in preparation long enough for the second click to land
    // before the bridge is asked to export.
    detectEngine: () => new Promise(resolve => setTimeout(() => resolve(engine), 30)),
    exportCourseViaUe5: () =>
      new Promise(resolve => {
        finish = resolve
      }),
  })
  await page.shows('In your UE5 project')
  await page.click(page.button('Export'))
  await page.click(page.button('Export'))
  const exports = () => page.fake.calls.filter(({ name }) => name === 'exportCourseViaUe5')
  await page.until(() => exports().length > 0, 'the export')
  expect(page.text()).toContain('Exporting from UE5')
  // The error has two lines, and the second must be readable as well, not just the brief first
  // one.
  finish({ ok: false, error: 'Cook failed\nLogCook: no space' })
  await page.shows('Export failed')
  await page.shows('LogCook: no space')
  // Counted at the very end, so that a late second export would be noticed too.
  expect(exports()).toHaveLength(1)
  await page.close()
})

test('an export that is cancelled while it is still being prepared does not start', async () => {
  serve()
  let answer = () => {}
  const page = await openPage(3, {
    ...project,
    // Holds the preparation at the update check until `answer` is called, which leaves time to
    // cancel.
    checkForUpdate: () =>
      new Promise(resolve => {
        answer = () => resolve(project.checkForUpdate!({} as never))
      }),
    // Would succeed at once, so an export that went on in spite of the cancel would show among the
    // calls.
    exportCourseViaUe5: () => ({ ok: true, zipName: 'a.zip' }),
    cancelUe5: () => undefined,
  })
  await page.shows('In your UE5 project')
  await page.click(page.button('Export'))
  await page.shows('Exporting from UE5')
  await page.click(page.button('Cancel'))
  // The check is answered only after the cancel, so the preparation has every chance to go on and
  // must stop by itself.
  answer()
  await page.shows('Export cancelled')
  expect(page.fake.calls.some(({ name }) => name === 'exportCourseViaUe5')).toBe(false)
  await page.close()
})

test('an export that is still being prepared is in sight when its step is opened again', async () => {
  serve()
  const page = await openPage(3, {
    ...project,
    // A promise that is never settled keeps the export in preparation for the whole test.
    checkForUpdate: () => new Promise(() => {}),
    cancelUe5: () => undefined,
  })
  await page.shows('In your UE5 project')
  await page.click(page.button('Export'))
  await page.shows('Exporting from UE5')
  // The first press removes the page and the second mounts a new one, so the job cannot be kept in
  // the page's own state.
  await page.click(page.button('Other step'))
  expect(page.text()).not.toContain('Exporting from UE5')
  await page.click(page.button('Other step'))
  await page.shows('Exporting from UE5')
  await page.close()
})

test('why an export failed is in sight when its step is opened later', async () => {
  serve()
  let fail = () => {}
  const page = await openPage(3, {
    ...project,
    exportCourseViaUe5: () =>
      new Promise(resolve => {
        fail = () => resolve({ ok: false, error: 'Cook failed\nLogCook: no space' })
      }),
  })
  await page.shows('In your UE5 project')
  await page.click(page.button('Export'))
  // Waits for the call itself, since `fail` does nothing until the bridge has been asked to
  // export.
  await page.until(() => page.fake.calls.at(-1)?.name === 'exportCourseViaUe5', 'the export')
  await page.click(page.button('Other step'))
  // The export fails while its page is away; `act` lets the updates that follow finish before the
  // page comes back.
  await act(async () => fail())
  await page.click(page.button('Other step'))
  await page.shows('Export failed')
  await page.shows('LogCook: no space')
  await page.close()
})

test('a file that is chosen while another is being published waits for its own press', async () => {
  serve()
  let choose = (_path: string) => {}
  const page = await openPage(4, {
    ...project,
    pickExportZip: () =>
      new Promise(resolve => {
        choose = resolve
      }),
    // The chosen file is refused and any other publish stays open, so the expected message can
    // come only from the call for `/x/chosen.zip`.
    publishExport: (_, path) =>
      path === '/x/chosen.zip'
        ? Promise.reject(new Error('A publish is already in progress'))
        : new Promise(() => {}),
  })
  await page.shows('Other exports')
  // The order matters: the file dialog is opened first, then another package is published, and
  // only then does the dialog give its file.
  await page.click(page.button('Choose zip…'))
  await page.click(page.button('Publish'))
  choose('/x/chosen.zip')
  await page.shows('A publish is already in progress')
  await page.close()
})

test('a publish goes with the latest login, and its end is told also when that has expired', async () => {
  serve()
  let finish = (_result: object) => {}
  const page = await openPage(4, {
    ...project,
    publishExport: () => new Promise(resolve => (finish = resolve as typeof finish)),
  })
  await page.shows('Other exports')
  // Saved after the page was drawn, so the token can reach the bridge only if the login is read at
  // the moment of the press.
  saveSession({ ...testAccount('p'), tokens: { accessToken: 'renewed' } })
  await page.click(page.button('Publish'))
  expect(page.fake.calls.at(-1)?.args[0]).toMatchObject({ accessToken: 'renewed' })
  forgetRefusedLogin('renewed')
  finish({ ok: true, courseTitle: 'Pine Hill' })
  await page.shows('Published Pine Hill')
  // This state lives outside the page, so it is put back here, or it would carry over into the
  // next test.
  expiredLogin.set(null)
  await page.close()
})

test('what goes on while the page is loaded again is in sight, and keeps its files', async () => {
  serve()
  // The path of a listed package, so that its own row shows "Publishing…".
  const path = `/x/${plugin}.zip`
  // There are no byte counts, so the progress line shows the message without a percentage.
  const word = { phase: 'uploading', message: 'Uploading Windows' }
  const publish: HostJob = {
    id: 1,
    kind: 'publish',
    files: [path],
    hasEnded: false,
    news: [{ at: 0, word }],
  }
  // A second job beside the first, with the plugin as its file instead of a zip.
  const copy: HostJob = { ...publish, id: 2, kind: 'duplicate', subject: plugin, files: [plugin] }
  const page = await openPage(4, {
    ...project,
    // The jobs are there from the start, as if begun before the page was loaded; nothing in this
    // test starts them.
    listHostJobs: () => [publish, copy],
    cancelUe5: () => undefined,
  })
  await page.shows('Uploading Windows')
  await page.shows('Publishing…')
  expect(page.button('Delete').disabled).toBe(true)
  expect(page.text()).toContain(`Copying ${plugin} in the background…`)
  await page.click(page.button('Cancel'))
  expect(page.fake.calls.at(-1)?.name).toBe('cancelUe5')
  // An empty list means that no job is left, which must unlock Delete and take away the note about
  // the copy.
  await act(async () => page.fake.emit('hostJobs', []))
  await page.until(() => !page.button('Delete').disabled, 'the end')
  expect(page.text()).not.toContain('in the background')
  await page.close()
})

test('an old engine is named, and nothing starts', async () => {
  serve()
  // An engine that is present but does not count as found, which differs from having none: its
  // version, 5.7.4, is to be named.
  const old = { ...engine, found: false, version: '5.7', patchVersion: 4 }
  const page = await openPage(3, {
    ...project,
    detectEngine: () => old,
    // The player picks a folder, but it is not saved and no version is read from it, so the
    // message must tell what is wrong with the folder.
    pickEngineDir: () => ({ canceled: false, saved: false, engine: { ...old, version: null } }),
  })
  await page.shows('In your UE5 project')
  await page.click(page.button('Export'))
  await page.shows('Unreal Engine 5.7.4 was found on this machine')
  await page.click(page.button('Locate manually…'))
  await page.shows("That folder doesn't contain Unreal Engine 5.8.2.")
  expect(page.fake.calls.some(({ name }) => name === 'exportCourseViaUe5')).toBe(false)
  await page.close()
})

test('without Linux support the export waits for an answer', async () => {
  serve()
  const page = await openPage(3, {
    ...project,
    checkLinuxSupport: () => ({ supported: false, enginePath: '/ue' }),
    exportCourseViaUe5: () => ({ ok: true, zipName: 'a.zip' }),
  })
  const wasExported = () => page.fake.calls.some(({ name }) => name === 'exportCourseViaUe5')
  await page.shows('In your UE5 project')
  await page.click(page.button('Export'))
  await page.shows('Linux Support Not Installed')
  // The refusal must not be remembered: the next press of Export asks the same question again.
  await page.click(page.button('Cancel'))
  expect(wasExported()).toBe(false)
  await page.click(page.button('Export'))
  await page.shows('Linux Support Not Installed')
  await page.click(page.button('Export for Windows only'))
  await page.until(wasExported, 'the export')
  await page.close()
})

test('a test build is told at its export, or by itself when its export is gone', async () => {
  serve()
  const install = {
    courseId: projectId.toUpperCase(),
    dirName: '',
    installDir: '',
    installedAt: '',
  }
  // Read anew at each call of `listTestInstalls`, so a later assignment changes what the next
  // reading finds.
  let sourceZip = `${plugin}.zip`
  const page = await openPage(4, {
    ...project,
    listTestInstalls: () => ({
      ok: true,
      target: 'installed',
      installs: [{ ...install, sourceZip }],
    }),
    // Nothing removed still counts as a success, but is told as "No test build was installed".
    uninstallTestCourse: () => ({ ok: true, removed: 0 }),
  })
  await page.shows('In game')
  await page.shows('Other exports')
  sourceZip = 'gone.zip'
  // Focus makes the page read the installs again; without it the new source name would not be
  // noticed.
  dispatchEvent(new Event('focus'))
  await page.shows('is installed in your local game copy from gone.zip')
  await page.click(page.button('Uninstall'))
  await page.shows('No test build was installed')
  await page.close()
})

test('whoever leaves during an export is asked first, and ends it', async () => {
  serve()
  let stop = () => {}
  const page = await openPage(3, {
    ...project,
    exportCourseViaUe5: () =>
      new Promise(resolve => {
        stop = () => resolve({ ok: false, cancelled: true })
      }),
    // Cancelling settles the open export as cancelled, so the page can wait for its end before it
    // lets the player go.
    cancelUe5: () => stop(),
  })
  await page.shows('In your UE5 project')
  await page.click(page.button('Export'))
  // Without this wait the player could leave during the preparation, when `stop` has nothing to
  // settle yet.
  await page.until(() => page.fake.calls.at(-1)?.name === 'exportCourseViaUe5', 'the export')
  await page.click(page.button('Leave'))
  await page.shows('A UE5 export is still running. Leaving will cancel it.')
  await page.click(page.button('Cancel Operation and Leave'))
  await page.until(() => !page.text().includes('In your UE5 project'), 'the end of the page')
  // Exactly one cancel, although both the question and the removal of the page could lead to one.
  expect(page.fake.calls.filter(({ name }) => name === 'cancelUe5')).toHaveLength(1)
  await page.close()
})

test('packages and plugins are deleted once that is confirmed, and leave the list', async () => {
  serve()
  // The lists change as things are deleted, and the fake answers read them at each call, so the
  // page sees what is left.
  let plugins = [plugin]
  let zips = [`${plugin}.zip`, `${plugin}_v2.zip`]
  const listPlugins = () => ({
    versions: plugins.map(plugin => ({ plugin, versionNumber: 1, createdAt: '' })),
  })
  const page = await openPage(4, {
    ...project,
    listCourseVersions: listPlugins,
    listExports: () => zips.map(zip),
    deleteExport: path => {
      // This one package cannot be deleted, which shows that a failure is told and that the
      // package stays in the list.
      if (path.endsWith('_v2.zip')) return { ok: false, error: 'It is open elsewhere' }
      zips = zips.filter(name => !path.endsWith(name))
      return { ok: true }
    },
    deleteCourseVersion: (_, name) => {
      plugins = plugins.filter(one => one !== name)
      return listPlugins()
    },
  })
  const dialog = () => document.querySelector('[role=alertdialog]')
  // Looks for the button inside the dialog only, because the page behind it has buttons with the
  // same labels, and waits until the dialog is gone.
  const answer = async (label: string) => {
    const buttons = [...dialog()!.querySelectorAll('button')]
    await page.click(buttons.find(({ textContent }) => textContent === label)!)
    await page.until(() => !dialog(), 'the end of the question')
    // The focus goes back a moment later, sooner than any player presses the next key.
    await act(() => new Promise(resolve => setTimeout(resolve, 10)))
  }
  // Opens the menu by keyboard and finds the entry by its title, as "Delete" alone would also fit
  // the buttons of the packages.
  const askForPlugin = async () => {
    await page.focus(page.button('Actions ▾'))
    await page.press('Enter')
    await page.click(page.find("[role=menuitem][title^='Delete this plugin']"))
  }

  await page.shows('Other exports')
  await askForPlugin()
  // One of the two packages was cooked from it.
  expect(dialog()!.textContent).toContain('Its exported packages stay on disk')
  await answer('Cancel')
  await page.click(page.button('Delete'))
  expect(dialog()!.textContent).toContain(`Delete ${plugin}.zip?`)
  await answer('Cancel')
  // The prefix covers both kinds of deletion, so neither cancelled question may have reached the
  // bridge.
  expect(page.fake.calls.some(({ name }) => name.startsWith('delete'))).toBe(false)

  await page.click(page.button('Delete'))
  await answer('Delete')
  await page.shows('No exports yet')
  await page.click(page.button('Delete'))
  await answer('Delete')
  await page.shows('It is open elsewhere')

  // Asked again now that the plugin's only package is gone: the note about packages on disk must
  // be missing, though the other zip is still there.
  await askForPlugin()
  expect(dialog()!.textContent).not.toContain('Its exported packages stay on disk')
  await answer('Delete')
  await page.until(() => !page.text().includes('No exports yet'), 'the end of the plugin')
  // The package that is left can still be published.
  expect(page.text()).toContain(`${plugin}_v2.zip`)
  await page.close()
})
