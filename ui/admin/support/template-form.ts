/** The template in the editor. A late answer to a save must not meet another template. */
import type { ReplyTemplate, ReplyTemplateRecord } from '../../../server/types/support'
import { blankTemplate, parseKeywords } from './reply-texts'

export type TemplateForm = {
  /** Another one with every template that is opened. */
  session: number
  /** None for a new template. */
  id: string | null
  title: string
  keywords: string
  body: string
  asksToDelete: boolean
  problem: string | null
}

export const openTemplate = (
  template: ReplyTemplate | null | undefined,
  session = 0,
): TemplateForm => {
  const { title, keywords, body } = template ?? blankTemplate
  return {
    session,
    id: template?.id ?? null,
    title,
    keywords: keywords.join(', '),
    body,
    asksToDelete: false,
    problem: null,
  }
}

export const templateRecord = (form: TemplateForm): ReplyTemplateRecord => ({
  title: form.title.trim(),
  keywords: parseKeywords(form.keywords),
  body: form.body.trim(),
})

/** Changes the form only while it holds the template that was sent. */
export const whileOpen =
  (sent: TemplateForm, change: (now: TemplateForm) => TemplateForm) =>
  (now: TemplateForm): TemplateForm =>
    now.session === sent.session ? change(now) : now
