import { escapeHTML } from '@providers/utils/text/escape';
import { formatHtmlLines, getWords } from '@providers/utils/text/html';
import type { AddonModWorkshopAssessmentFormData, AddonModWorkshopOverride } from '../records';
import type {
  AddonModWorkshopAssessmentRecord,
  AddonModWorkshopSubmissionRecord as SiteSubmission,
} from '../site-functions';
import { getFieldName } from './assessment-form';
import type {
  AddonModWorkshopEvaluateAssessmentRecord,
  AddonModWorkshopEvaluateSubmissionRecord,
  AddonModWorkshopSeen,
  AddonModWorkshopStoredInput,
  AddonModWorkshopSubmissionRecord,
} from './offline';

/** What a reviewer gives to a dimension. */
const GIVEN = ['grade', 'peercomment', 'chosenlevelid'];

type Submission = Pick<AddonModWorkshopSubmissionRecord, 'title' | 'content'>;

/** Whether a submission on the site has the words of one from here. */
export function isSameSubmission({ title, content }: Submission, found: Partial<SiteSubmission>): boolean {
  return hasWords(escapeHTML(title), found.title) && hasWords(content, found.content);
}

/** Whether an assessment on the site says the same as one from here. */
export function isSameAssessment(
  input: AddonModWorkshopStoredInput,
  { feedbackauthor }: AddonModWorkshopAssessmentRecord,
  { current }: AddonModWorkshopAssessmentFormData,
): boolean {
  return (
    hasWords(input.feedbackauthor, feedbackauthor) &&
    current.every((values, index) =>
      GIVEN.every(name => {
        const given = input[getFieldName(name, index)];

        return given === undefined || isSameValue(given, values[name]);
      }),
    )
  );
}

/**
 * Whether a submission on the site was judged as from here.
 *
 * @param highest The highest grade for a submission.
 */
export function isSubmissionJudged(
  { feedbacktext, gradeover, published }: AddonModWorkshopEvaluateSubmissionRecord,
  found: SiteSubmission,
  highest: number,
): boolean {
  return (
    hasWords(feedbacktext, found.feedbackauthor) &&
    isSameValue(writeOverride(gradeover), withPoints(found, highest).submissiongradeover) &&
    (found.published === undefined || published === !!found.published)
  );
}

/** What a teacher has seen of a submission before grading it. If it differs later, somebody has changed it. */
export function getSeenSubmission({
  timemodified = 0,
  feedbackauthor = '',
  submissiongradeover,
  gradeover = null,
  published,
}: Partial<SiteSubmission>): AddonModWorkshopSeen {
  const given = submissiongradeover ?? gradeover;

  return {
    onlinetimemodified: timemodified,
    onlineevaluation: JSON.stringify([getWords(feedbackauthor), given, !!published]),
  };
}

/**
 * A submission with its grades on the scale of the workshop, also where the site tells them in percent.
 *
 * @param highest The highest grade for a submission.
 */
export function withPoints<T extends Partial<SiteSubmission>>(submission: T, highest: number): T {
  const { submissiongrade, submissiongradeover, grade, gradeover } = submission;

  return {
    ...submission,
    submissiongrade: submissiongrade ?? getPoints(grade, highest),
    submissiongradeover: submissiongradeover ?? getPoints(gradeover, highest),
  };
}

/**
 * Whether an assessment on the site was judged as from here.
 *
 * @param highest The highest grade for assessing.
 */
export function isAssessmentJudged(
  { feedbacktext, weight, gradinggradeover }: AddonModWorkshopEvaluateAssessmentRecord,
  assessment: AddonModWorkshopAssessmentRecord,
  highest: number,
): boolean {
  return (
    hasWords(feedbacktext, assessment.feedbackreviewer) &&
    weight === assessment.weight &&
    isSameValue(writeOverride(gradinggradeover), getGivenPoints(assessment, highest))
  );
}

/** What a teacher has seen of an assessment before grading it. If it differs later, somebody has changed it. */
export function getSeenAssessment({
  timemodified = 0,
  feedbackreviewer = '',
  gradinggradeover,
  weight,
}: Partial<AddonModWorkshopAssessmentRecord>): AddonModWorkshopSeen {
  return {
    onlinetimemodified: timemodified,
    onlineevaluation: JSON.stringify([getWords(feedbackreviewer), gradinggradeover ?? null, weight]),
  };
}

/** A teacher's grade for assessing, which comes as a percentage. Empty for none. */
export function getGivenPoints(
  { gradinggradeover }: AddonModWorkshopAssessmentRecord,
  highest: number,
): number | '' {
  return getPoints(gradinggradeover, highest) ?? '';
}

/** What a reviewer has typed into a form, as HTML. */
export function getWrittenText(input: AddonModWorkshopStoredInput): string {
  const comments = Object.entries(input).flatMap(([name, value]) =>
    name.startsWith('peercomment') ? formatHtmlLines(escapeHTML(String(value))) : [],
  );

  return comments.join('') + input.feedbackauthor;
}

/** A grade in place of the calculated one, as sites take it: empty for none. */
export function writeOverride(grade: AddonModWorkshopOverride): string {
  return grade === '' || Number(grade) < 0 ? '' : String(grade);
}

function getPoints(percent: number | string | null | undefined, highest: number): number | null {
  // What the site has cut off must not make another grade of it.
  return (percent ?? '') === '' ? null : Number(((Number(percent) * highest) / 100).toFixed(2));
}

function hasWords(html: string, found = ''): boolean {
  return getWords(html) === getWords(found);
}

/** Sites write numbers in their own way. */
function isSameValue(given: string | number, found: unknown): boolean {
  const text = String(found ?? '');

  return String(given) === text || (text !== '' && given !== '' && Number(given) === Number(text));
}
