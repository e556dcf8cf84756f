/** An entry of a menu with grades to choose from. */
export interface CoreGradesMenuItem {
  label: string;
  value: number;
}

/** @param gradingType The most points that can be given; negative for a scale. */
export function makeMenuItems(gradingType: number, scale = ''): CoreGradesMenuItem[] {
  if (gradingType < 0) {
    // Where a scale begins with the entry for no choice, each name stands at the place of its value.
    return scale ? scale.split(',').map((name, index) => ({ label: name.trim(), value: index + 1 })) : [];
  }

  return Array.from({ length: Math.floor(gradingType) + 1 }, (_, points) => ({
    label: `${points} / ${gradingType}`,
    value: points,
  })).reverse();
}

/** An empty text for a value that stands for no grade. */
export function getGradeLabelFromValue(
  grades: CoreGradesMenuItem[] | undefined,
  selectedGrade: number | string | undefined,
): string {
  const value = Number(selectedGrade);

  return (value > 0 && grades?.find(grade => Number(grade.value) === value)?.label) || '';
}

/** 0 for a label that stands for no grade. */
export function getGradeValueFromLabel(
  grades: CoreGradesMenuItem[] | undefined,
  selectedGrade: string,
): number {
  const value = (selectedGrade && grades?.find(({ label }) => label === selectedGrade)?.value) || 0;

  return Math.max(value, 0);
}
