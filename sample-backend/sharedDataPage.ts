import { between, column, heading, note, type PageDocument, text, verticalSpace } from './nodes';
import { loadReportsSentToOutsideServices, type ReportToService } from './outsideServices';
import { expandableCard, topBar } from './parts';
import type { ShopRequest } from './shopRequest';

const serviceNames: Readonly<Record<ReportToService['service'], string>> = {
  analytics: 'How people use the app',
  messages: 'Letters and messages',
  attribution: 'Where people come from',
  risk: 'Protection against fraud',
  monitoring: 'Errors and waiting times',
};

/** The page with everything that outside services know about this phone, the latest first. */
export function sharedDataPage({ phoneId }: ShopRequest): PageDocument {
  const reports = loadReportsSentToOutsideServices(phoneId);
  const sections = Object.entries(serviceNames).flatMap(([service, name]) => {
    const serviceReports = reports.filter((one) => one.service === service);
    if (serviceReports.length === 0) return [];
    const lines = serviceReports.slice(0, 20).map(reportRow);
    return [expandableCard(name, column(lines), { key: service, isOpen: true })];
  });
  const emptyNotice = column([
    heading('Nothing'),
    verticalSpace(4),
    note('As long as you don’t allow it, nobody hears of you.'),
  ]);
  return {
    type: 'page',
    appBar: topBar('What others have heard', []),
    body: [
      column(sections.length > 0 ? between(verticalSpace(12), sections) : [emptyNotice], { padding: 'qx-space-4' }),
    ],
  };
}

/** A row with an event, such as "Order Placed", and its details. */
function reportRow({ operation, details }: ReportToService) {
  // Each service has a different field for the details of an event, so this function combines all these fields.
  const { eventName = operation, properties, eventValues, traits, customData, ...rest } = details;
  const values = { ...rest, ...Object(properties), ...Object(eventValues), ...Object(traits), ...Object(customData) };
  const texts = Object.entries(values).map(
    ([key, value]) => `${key}: ${typeof value === 'object' ? JSON.stringify(value) : value}`,
  );
  return column([text(String(eventName)), note(texts.join(' · ')), verticalSpace(12)]);
}
