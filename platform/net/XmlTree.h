#pragma once

#include <QList>
#include <QString>
#include <QXmlStreamAttributes>

/// An element of a peer's XML reply. Elements and attributes are found by their local names: peers differ in the
/// namespaces and prefixes they use, and none has two things of one name in one place. Copies are cheap.
struct TXmlElement {
    QString Name;
    /// Empty for an element that has children.
    QString Text = {};
    QXmlStreamAttributes Attributes = {};
    QList<TXmlElement> Children = {};

    /// The first child of that name, or null.
    const TXmlElement* Find(QAnyStringView name) const;
    /// The first child of that name, or an empty element, so that a path can be followed without a check at each step.
    const TXmlElement& operator[](QAnyStringView name) const;
    QString Attribute(QAnyStringView name) const;
};

/// The root element. Raises ENetError for a document that is not well-formed, has a DTD or is absurdly deep, and for
/// one with another root, such as the login page of a proxy.
TXmlElement ParseXml(const QByteArray& document, const QString& rootName);
