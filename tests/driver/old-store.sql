-- A store as an early version left it.
CREATE TABLE scan_history (id TEXT PRIMARY KEY, scan_type TEXT NOT NULL, started_at TEXT NOT NULL, completed_at TEXT,
  files_scanned INTEGER DEFAULT 0, threats_found INTEGER DEFAULT 0, duration_secs INTEGER DEFAULT 0,
  status TEXT DEFAULT 'completed');
CREATE TABLE settings (key TEXT PRIMARY KEY, value TEXT NOT NULL);
INSERT INTO settings VALUES ('theme', 'light'), ('gaming_mode', 'true'), ('auth_token', 'secret');
