#pragma once

class QPlainTextEdit;
class QRegularExpression;

/// Finds web and mail addresses. No other kind of address is a link: the data must not choose what the desktop starts.
const QRegularExpression& LinkPattern();

/// From now on the addresses in the edit are underlined, and a click opens them. Its text stays untouched.
void ShowLinks(QPlainTextEdit& edit);
