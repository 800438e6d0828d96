/** The template in the editor. A late answer to a save must not meet another template. */
import type { ReplyTemplate, ReplyTemplateRecord } from '../../../server/types/support'
import { blankTemplate, parseKeywords } from './reply-texts'

export type TemplateTexts = { title: string; keywords: string; body: string }

export type TemplateForm = {
  /** Another one with every template that is opened. */
  session: number
  /** None for a new template. */
  template: ReplyTemplate | null
  /** What was changed of it here. */
  edits: Partial<TemplateTexts>
  asksToDelete: boolean
  problem: string | null
}

export const openTemplate = (template: ReplyTemplate | null = null, session = 0): TemplateForm => ({
  session,
  template,
  edits: {},
  asksToDelete: false,
  problem: null,
})

export function templateTexts(template: ReplyTemplate | null | undefined): TemplateTexts {
  const { title, keywords, body } = template ?? blankTemplate
  return { title, keywords: keywords.join(', '), body }
}

/** What edits make of the stored template, or of a new one. */
export function templateRecord(
  edits: TemplateForm['edits'],
  template: TemplateForm['template'] = null,
): ReplyTemplateRecord {
  const { title, keywords, body } = { ...templateTexts(template), ...edits }
  return { title: title.trim(), keywords: parseKeywords(keywords), body: body.trim() }
}

/** Changes the form only while it holds the template that was sent. */
export const whileOpen =
  (sent: TemplateForm, change: (now: TemplateForm) => TemplateForm) =>
  (now: TemplateForm): TemplateForm =>
    now.session === sent.session ? change(now) : now
