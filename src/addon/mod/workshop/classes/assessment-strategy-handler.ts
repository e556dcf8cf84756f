import { Type, inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { getFieldName } from '../providers/assessment-form';
import type {
  AddonModWorkshopStrategyData,
  AddonWorkshopAssessmentStrategyHandler,
} from '../providers/assessment-strategy-delegate';
import type {
  AddonModWorkshopAssessmentFormData,
  AddonModWorkshopCurrentValues,
  AddonModWorkshopDimension,
  AddonModWorkshopFieldValues,
} from '../records';

/** The value for the site, or an error message. */
export type AddonModWorkshopCheckedValue = { value: string | number } | { error: string };

/** The base for the handlers of strategies. They differ in the values of a dimension. */
export abstract class AddonModWorkshopAssessmentStrategyHandlerBase implements AddonWorkshopAssessmentStrategyHandler {
  abstract readonly name: string;
  abstract readonly strategyName: string;
  /** Translation key: the title of a dimension. */
  protected abstract readonly title: string;
  /** The required value of each dimension. */
  protected abstract readonly required: 'grade' | 'peercomment' | 'chosenlevelid';
  /** Whether dimensions also have a weight and a comment. */
  protected readonly isWeighted: boolean = false;

  protected readonly translate = inject(TranslateService);

  isEnabled(): boolean {
    return true;
  }

  abstract getComponent(): Promise<Type<unknown>>;

  async getOriginalValues(form: AddonModWorkshopAssessmentFormData): Promise<AddonModWorkshopFieldValues[]> {
    return form.fields.map((dimension, index) => {
      dimension.dimtitle = this.translate.instant(this.title, { $a: dimension.number });

      return { number: dimension.number, ...this.readValues((form.current[index] ??= {})) };
    });
  }

  hasDataChanged(before: AddonModWorkshopFieldValues[], now: AddonModWorkshopFieldValues[]): boolean {
    const names = this.isWeighted ? [this.required, 'peercomment'] : [this.required];

    return before.some((values, index) => names.some(name => !isSame(values[name], now[index]?.[name])));
  }

  async prepareAssessmentData(
    currentValues: AddonModWorkshopFieldValues[],
    form: AddonModWorkshopAssessmentFormData,
  ): Promise<AddonModWorkshopStrategyData> {
    const data: AddonModWorkshopStrategyData = {};
    const errors: Record<string, string> = {};
    getDimensions(form).forEach((dimension, index) => {
      const values = currentValues[index] ?? {};
      const checked = this.check(values);
      if ('error' in checked) {
        errors[`${this.required}_${index}`] = checked.error;
      } else {
        data[getFieldName(this.required, index)] = checked.value;
      }
      data[getFieldName('gradeid', index)] = toInteger(form.current[index]?.gradeid) || 0;
      data[getFieldName('dimensionid', index)] = toInteger(dimension.dimensionid);
      if (this.isWeighted) {
        data[getFieldName('weight', index)] = toInteger(dimension.weight) || 0;
        if (values.peercomment) {
          data[getFieldName('peercomment', index)] = values.peercomment;
        }
      }
    });
    if (Object.keys(errors).length) {
      throw errors;
    }

    return data;
  }

  /** Converts the values from the site to initial values of the form. */
  protected abstract readValues(current: AddonModWorkshopCurrentValues): AddonModWorkshopFieldValues;

  /** Checks the required value. */
  protected abstract check(values: AddonModWorkshopFieldValues): AddonModWorkshopCheckedValue;
}

/** Returns the dimensions of a form. Sites may send more fields. */
export function getDimensions({
  fields,
  dimenssionscount = 0,
}: AddonModWorkshopAssessmentFormData): AddonModWorkshopDimension[] {
  return fields.slice(0, dimenssionscount);
}

/** Reads a whole number from the beginning of a text. */
export function toInteger(value: unknown): number {
  return parseInt(String(value), 10);
}

/** Compares values that may be numbers or texts. An empty field equals an absent one. */
function isSame(a: unknown = '', b: unknown = ''): boolean {
  return typeof a === 'number' || typeof b === 'number' ? Number(a) === Number(b) : a === b;
}
