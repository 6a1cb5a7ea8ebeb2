import { type FormEvent, useId, useState } from "react";
import {
  aiGatewayConfig,
  findCatalogEntry,
  providerCatalog,
} from "../../../../bridge/ai-catalog.ts";
import type { AiProviderConfig, AiProviderId, AiSettings } from "../../../../bridge/records/ai.ts";
import { Button, Checkbox, Dialog, Notice, Select, TextField } from "../../../../ui/index.ts";
import { failed } from "../notices.ts";
import { texts as commonTexts } from "../texts.ts";
import { host } from "./host.ts";
import { texts } from "./texts.ts";

type Changes = Partial<Record<AiProviderId, Partial<AiProviderConfig>>>;

const providers = providerCatalog.map(({ id, label }) => ({ value: id, label }));

/** Chooses the model of all documents. */
export function SettingsDialog(props: {
  settings: AiSettings;
  isSignedIn: boolean;
  onClose(): void;
}) {
  const { settings, onClose } = props;
  const form = useId();
  const [provider, setProvider] = useState(settings.provider);
  const [changes, setChanges] = useState<Changes>({});
  const [cloudToolsEnabled, setCloudTools] = useState(settings.cloudToolsEnabled !== false);
  const [problem, setProblem] = useState<string>();

  const config = { ...settings.providers[provider], ...changes[provider] };
  const change = (fields: Partial<AiProviderConfig>) =>
    setChanges({ ...changes, [provider]: { ...changes[provider], ...fields } });
  const byAccount = provider === "dunmo" || provider === "korvo";
  const lacksAccount = provider === "korvo" ? !config.apiKey : byAccount && !props.isSignedIn;

  const save = async (event: FormEvent) => {
    event.preventDefault();
    try {
      // Read anew: the account's key may have changed while the dialog was open.
      const { providers } = await host.ai.getSettings();
      for (const { id } of providerCatalog) providers[id] = { ...providers[id], ...changes[id] };
      await host.ai.setSettings({ provider, providers, cloudToolsEnabled });
      onClose();
    } catch (error) {
      setProblem(failed(commonTexts.notSaved, error));
    }
  };
  const signIn = (
    <Button small onClick={() => host.ai.accountLogin().then(onClose)}>
      {texts.signIn}
    </Button>
  );
  return (
    <Dialog
      title={texts.settings}
      lead={texts.settingsLead}
      className="ai-settings"
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>{commonTexts.cancel}</Button>
          <Button look="primary" type="submit" form={form} disabled={lacksAccount}>
            {commonTexts.save}
          </Button>
        </>
      }
    >
      <form id={form} onSubmit={save}>
        <div className="field">
          <span className="field-label">{texts.provider}</span>
          <Select
            data-autofocus
            label={texts.provider}
            value={provider}
            options={providers}
            onChange={setProvider}
          />
          {byAccount && !lacksAccount && <span className="field-hint">{texts.byAccount}</span>}
        </div>
        {lacksAccount && (
          <Notice tone="warning" action={signIn}>
            {texts.needsAccount}
          </Notice>
        )}
        <ModelField {...{ provider, config, change }} />
        {!byAccount && <AccessFields {...{ provider, config, change }} />}
        <Checkbox checked={cloudToolsEnabled} onChange={e => setCloudTools(e.target.checked)}>
          {texts.cloudTools}
        </Checkbox>
        {problem && <Notice tone="danger">{problem}</Notice>}
      </form>
    </Dialog>
  );
}

interface FieldsProps {
  provider: AiProviderId;
  config: AiProviderConfig;
  change(fields: Partial<AiProviderConfig>): void;
}

/** A provider without a list of models gets a name typed in. */
function ModelField({ provider, config: { model = "" }, change }: FieldsProps) {
  const listed = findCatalogEntry(provider)?.models ?? [];
  if (!listed.length) {
    return (
      <TextField
        required
        pattern="\S+"
        label={texts.model}
        value={model}
        onChange={e => change({ model: e.target.value })}
      />
    );
  }
  const options = [...new Set([...listed, model])].map(value => ({
    value,
    label: aiGatewayConfig.models.find(({ alias }) => alias === value)?.labelVi ?? value,
  }));
  return (
    <div className="field">
      <span className="field-label">{texts.model}</span>
      <Select
        label={texts.model}
        value={model}
        options={options}
        onChange={model => change({ model })}
      />
    </div>
  );
}

function AccessFields({ provider, config: { apiKey, baseUrl = "" }, change }: FieldsProps) {
  const { keyPlaceholder, needsBaseUrl } = findCatalogEntry(provider) ?? {};
  return (
    <>
      <TextField
        required
        type="password"
        // No other letter can be sent. A key that was copied shortened has "…".
        pattern="[!-~]+"
        title={texts.keyLetters}
        autoComplete="off"
        label={texts.key}
        hint={texts.keyHint}
        placeholder={keyPlaceholder}
        value={apiKey}
        onChange={event => change({ apiKey: event.target.value.trim() })}
      />
      <TextField
        required={needsBaseUrl}
        type="url"
        label={texts.address}
        hint={needsBaseUrl ? undefined : texts.addressHint}
        placeholder="https://…"
        value={baseUrl}
        onChange={event => change({ baseUrl: event.target.value })}
      />
    </>
  );
}
