import { Report } from '../../engine/actions/reports';
import type { Settled } from '../../engine/nodes/settle';
import type { Of } from '../../records/record';
import type { QuantifierDefinition, ScrollableQuantifierDefinition } from './definitions';
import { largest } from './limits';
import { Picker, type Terms } from './picker';
import type { PickerPage } from './quantityModel';

type Properties = Settled<Of<typeof QuantifierDefinition>> | Settled<Of<typeof ScrollableQuantifierDefinition>>;

/** A number by itself, of no product: the page is told each one at once. */
export class ValueModel {
  readonly picker: Picker;
  private readonly report: Report;

  constructor(
    private properties: Properties,
    page: PickerPage,
  ) {
    this.report = new Report(page.reports);
    this.picker = new Picker(termsOf(properties), {}, this.report);
    this.picker.onChange = ({ amount }) => this.tell(amount);
  }

  get isAhead(): boolean {
    return this.report.standing !== 'even';
  }

  attach(): () => void {
    return this.picker.attach();
  }

  update(properties: Properties): void {
    const isNewDocument = properties.parameters !== this.properties.parameters;
    this.properties = properties;
    this.picker.update(termsOf(properties), isNewDocument);
  }

  private tell(amount: number): void {
    const { onChanged } = this.properties;
    if (!onChanged) return;
    const value = String(amount);
    this.report.tell({
      run: (onCall) => onChanged({ value }, value, { onCall }),
      onArrived: () => this.picker.agree(amount),
      onRefused: () => this.picker.goBack(),
    });
  }
}

function termsOf(properties: Properties): Terms {
  const isStrip = 'maxCount' in properties;
  const [start, end] = isStrip ? [properties.minCount, properties.maxCount] : [0, largest];
  const amount = isStrip ? (properties.initialCount ?? start) : properties.value;
  return { identifier: '', amount, known: amount, start, end, allowOverflow: false };
}
