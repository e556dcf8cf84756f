import type { CoreCoursesProvider } from '../providers/courses';

/** Milliseconds between two looks. */
const INTERVAL = 5000;
/** Milliseconds after which it goes on without. */
const PATIENCE = 60000;

/** Waits until a new enrolment shows among the user's courses, which takes some sites a while. Never fails. */
export async function waitForEnrolled(
  courses: CoreCoursesProvider,
  courseId: number,
  isNeeded: () => boolean,
): Promise<void> {
  const start = Date.now();
  while (isNeeded()) {
    const isEnrolled = await courses.getUserCourse(courseId).then(
      () => true,
      () => false,
    );
    if (isEnrolled || Date.now() - start > PATIENCE) {
      return;
    }
    await new Promise(resolve => setTimeout(resolve, INTERVAL));
  }
}
