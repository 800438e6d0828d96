/*
 * Lets an administrator list, write, change and delete reply templates. The form keeps only the
 * edits and lays them over the stored template, so a colleague's changes show through in fields
 * that were not touched. Each opened template gets a new session number, and answers to a save or
 * a deletion change the form only if its session is still the one that was sent. Saving reads the
 * list afresh before it updates, then puts the result into the cached list and the form.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { isSame } from '../../../course/basics/is-same'
import type { DraftProgress, ReplyTemplate } from '../../../server/types/support'
import { supportApi } from '../../frame/api/server'
import { failureText } from '../../frame/failure-text'
import { rebaseForm } from '../../frame/rebase-form'
import { useUnsavedGuard } from '../../frame/unsaved-changes'
import { useUnfinishedWrite } from '../../frame/use-lasting-mutation'
import { isSending } from '../../frame/use-single-mutation'
import { useWrite } from '../../frame/use-write'
import { Button } from '../../kit/button'
import { onFirstClick } from '../../kit/second-click'
import { TextAreaField, TextField } from '../../kit/text-field'
import { showToast } from '../../kit/toast'
import { fieldsOf } from '../shared/fields-of'
import { useAskWhenHalfFilled } from '../shared/half-filled'
import { latestOf } from '../shared/latest-of'
import { refetchAndFindNew } from '../shared/refetch-and-find-new'
import { withEdit } from '../shared/with-edit'
import { AutoReplySwitch } from './auto-reply-switch'
import { DraftAllPanel } from './draft-all-panel'
import { longestReply, longestTitle } from './reply-texts'
import styles from './support.module.css'
import { supportKey, supportTemplatesKey, useReplyTemplates } from './support-queries'
import {
  openTemplate,
  type TemplateForm,
  templateRecord,
  templateTexts,
  whileOpen,
} from './template-form'

/**
 * Both the save and useUnfinishedWrite use this key, which lets an editor that is mounted again
 * pick up a save left unfinished.
 */
const saveKey = [...supportTemplatesKey, 'save']

type Props = { templates: readonly ReplyTemplate[]; progress: DraftProgress | undefined }

export function TemplateEditor({ templates, progress }: Props) {
  const cache = useQueryClient()
  const list = useReplyTemplates()
  const left = useUnfinishedWrite<TemplateForm>(saveKey)
  // What an unfinished save was sent with is itself a form, so the editor can open on it again.
  // Otherwise the first template is opened, or a blank form when the list is empty.
  const [form, setForm] = useState(() => left?.variables ?? openTemplate(templates[0]))
  const set = (change: Partial<TemplateForm>) => setForm(last => ({ ...last, ...change }))
  // The form that was sent decides where the problem is shown: if another template has been opened
  // since, the message is dropped.
  const showProblem = (fallback: string) => (sent: TemplateForm, error: Error) =>
    setForm(whileOpen(sent, now => ({ ...now, problem: failureText(error, fallback) })))
  // Looked up by id on each render, so it is the newest copy in the list. It is undefined for a
  // new template and for one that is no longer listed.
  const chosen = templates.find(({ id }) => id === form.template?.id)
  // Falls back to the copy in the form, so a template that disappears from the list keeps its
  // texts on screen.
  const stored = templateTexts(chosen ?? form.template)
  const texts = { ...stored, ...form.edits }
  const field = fieldsOf(texts, change =>
    setForm(last => ({ ...last, edits: withEdit(last.edits, change, stored) })),
  )
  // One that a colleague has deleted is saved as a new one.
  const toSave = chosen ? form : { ...form, template: null, edits: texts }
  // Compares with the listed template and not with the fallback above. The texts of a deleted
  // template are therefore measured against a blank one and count as unsaved, even if nothing was
  // typed.
  const isHalfFilled = !isSame(texts, templateTexts(chosen))
  const { confirmLeave } = useUnsavedGuard()
  // Asks before unsaved texts are given up. The higher session number makes a late answer for the
  // previous form miss this one, even when the same template is opened again.
  async function open(template: ReplyTemplate | null) {
    if (isHalfFilled && !(await confirmLeave())) return
    setForm(last => openTemplate(template, last.session + 1))
  }

  const save = useWrite({
    mutationKey: saveKey,
    // A form without a template creates one. Otherwise the list is read first and the edits are
    // laid over its newest copy: if only the title was changed here, keywords and body go out as a
    // colleague last saved them.
    async write({ template, edits }: TemplateForm) {
      if (!template) return supportApi.adminCreateTemplate(templateRecord(edits))
      const { items } = await supportApi.adminTemplates()
      const record = templateRecord(edits, latestOf(items, template))
      return supportApi.adminUpdateTemplate(template.id, record)
    },
    // Looks for a creation whose answer was lost, so that it is not made twice. Title and body are
    // compared after the same trimming as in the record that was sent. An update already has its
    // id and needs no search.
    async findMade(sent) {
      if (sent.template) return undefined
      const { title, body } = templateRecord(sent.edits)
      const isIt = (one: ReplyTemplate) => one.title === title && one.body === body
      return refetchAndFindNew(list, ({ items }) => items, isIt)
    },
    stale: [supportKey],
    // Puts the saved template into the cached list at once, replacing it or adding it at the end.
    // A new one that was missing from the list would be taken for deleted, and the next save would
    // create it again.
    onSaved(sent, saved) {
      cache.setQueryData<{ items: ReplyTemplate[] }>(supportTemplatesKey, last => {
        const others = last?.items ?? []
        const isListed = others.some(({ id }) => id === saved.id)
        return {
          items: isListed
            ? others.map(one => (one.id === saved.id ? saved : one))
            : [...others, saved],
        }
      })
      // From here on the form holds the saved template, so the next save updates it. The fields
      // stay open for typing during a save, which is why the edits are rebased on those that were
      // sent and not simply cleared.
      setForm(
        whileOpen(sent, now => ({
          ...now,
          template: saved,
          edits: rebaseForm(now.edits, sent.edits, {}),
          problem: null,
        })),
      )
    },
    onFresh: () => showToast('Template saved', 'success'),
    onFailed: showProblem('The template could not be saved'),
  })
  useAskWhenHalfFilled(isHalfFilled && !isSending(save, toSave))
  const remove = useWrite({
    // The template can't be null here, because the delete buttons are shown only while chosen
    // exists, and that is found through the form's template.
    write: (sent: TemplateForm) => supportApi.adminDeleteTemplate(sent.template!.id),
    stale: [supportKey],
    // Goes on to a blank form in a new session, unless another template was opened while the
    // deletion ran.
    onSaved: sent => setForm(whileOpen(sent, now => openTemplate(null, now.session + 1))),
    onFresh: () => showToast('Template deleted', 'success'),
    onFailed: showProblem('The template could not be deleted'),
  })

  return (
    <div className={styles.templates}>
      <AutoReplySwitch />
      <DraftAllPanel progress={progress} />
      <div className={styles.templateColumns}>
        <ul className={styles.templateList} aria-label="Templates">
          <li>
            <button
              type="button"
              className={styles.templateItem}
              aria-current={!chosen || undefined}
              title="Write a new reply template"
              onClick={() => open(null)}
            >
              + New template
            </button>
          </li>
          {templates.map(template => (
            <li key={template.id}>
              <button
                type="button"
                className={styles.templateItem}
                aria-current={template === chosen || undefined}
                title={`Edit the "${template.title}" template`}
                onClick={() => open(template)}
              >
                {template.title}
              </button>
            </li>
          ))}
        </ul>
        <form
          className={styles.templateForm}
          onSubmit={event => {
            event.preventDefault()
            // Checks the trimmed texts that would be sent, so a name of spaces alone counts as
            // missing.
            const { title, body } = templateRecord(toSave.edits, toSave.template)
            if (!title || !body) set({ problem: 'A template needs a name and a reply.' })
            else if (!save.isPending) save.mutate(toSave)
          }}
        >
          <h2>{chosen?.title ?? 'New template'}</h2>
          <TextField label="Name" maxLength={longestTitle} {...field('title')} />
          {chosen?.kind !== 'acknowledgement' && (
            <TextField
              label="Keywords"
              hint="Separate with commas. A conversation whose words hit these most often suggests this template."
              placeholder="r10, garmin"
              {...field('keywords')}
            />
          )}
          <TextAreaField
            label="Reply"
            hint="{name} becomes the player's first name. Any other {…}, like {device}, is selected for you to type over, and the reply can't be sent until it's filled."
            rows={14}
            maxLength={longestReply}
            {...field('body')}
          />
          {form.problem && (
            <p role="alert" className={styles.problem}>
              {form.problem}
            </p>
          )}
          <div className={styles.tools}>
            <Button
              type="submit"
              variant="primary"
              title="Save this template"
              disabled={save.isPending}
            >
              {save.isPending ? 'Saving…' : 'Save'}
            </Button>
            {chosen &&
              (form.asksToDelete ? (
                <Button
                  variant="danger"
                  title="Delete this template for good"
                  disabled={remove.isPending}
                  onClick={onFirstClick(() => remove.mutate(form))}
                >
                  Yes, delete it
                </Button>
              ) : (
                <Button title="Delete this template" onClick={() => set({ asksToDelete: true })}>
                  Delete
                </Button>
              ))}
          </div>
        </form>
      </div>
    </div>
  )
}
