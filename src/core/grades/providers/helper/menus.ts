/** An entry in a list of grades to choose from. */
export interface CoreGradesMenuItem {
  label: string;
  value: number;
}

/** @param gradingType The maximum number of points; negative for a scale. */
export function makeMenuItems(gradingType: number, scale = ''): CoreGradesMenuItem[] {
  if (gradingType < 0) {
    // Values start at 1, since 0 means "no grade".
    return scale ? scale.split(',').map((name, index) => ({ label: name.trim(), value: index + 1 })) : [];
  }

  return Array.from({ length: Math.floor(gradingType) + 1 }, (_, points) => ({
    label: `${points} / ${gradingType}`,
    value: points,
  })).reverse();
}

/** An empty string for a value that means "no grade". */
export function getGradeLabelFromValue(
  grades: CoreGradesMenuItem[] | undefined,
  selectedGrade: number | string | undefined,
): string {
  const value = Number(selectedGrade);

  return (value > 0 && grades?.find(grade => Number(grade.value) === value)?.label) || '';
}

/** 0 for a label that means "no grade". */
export function getGradeValueFromLabel(
  grades: CoreGradesMenuItem[] | undefined,
  selectedGrade: string,
): number {
  const value = (selectedGrade && grades?.find(({ label }) => label === selectedGrade)?.value) || 0;

  return Math.max(value, 0);
}
