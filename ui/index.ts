/** The controls of every page drawn with React. Their looks stand in `controls.css`, which the page imports once. */
export { Button, IconButton } from "./button.tsx";
export { Checkbox, Segments, Select, Switch } from "./choice.tsx";
export { classNames } from "./class-names.ts";
export { Dialog, type DialogProps } from "./dialog.tsx";
export { Badge, Empty, Meter, Notice, Spinner, type Tone } from "./feedback.tsx";
export { Labelled, SearchField, TextField } from "./field.tsx";
export { Icon } from "./icon.tsx";
export { type IconName, icons } from "./icons.ts";
export { afterMenu, Menu, MenuButton, MenuItem, type Point } from "./menu.tsx";
export { Cell, RowList } from "./row-list.tsx";
export { Table } from "./table.tsx";
export { Tabs } from "./tabs.tsx";
