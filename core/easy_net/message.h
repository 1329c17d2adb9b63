// HTTP messages: a first line, headers and content.
#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "common/api.h"
#include "core/easy_net/url.h"

namespace easy_net::http {

class KVR_API Message {
public:
    static const char* const LINE_BREAK;

    std::string protocol = "HTTP/1.1";
    std::map<std::string, std::string> headers;  // names count as they are spelled
    std::string content;

    virtual std::string getHeadline() const = 0;
    /// False, and nothing changed, when the line has another form.
    virtual bool setHeadline(const std::string& line) = 0;

    void setProtocol(const std::string& name) { protocol = name; }
    void setHeader(const std::string& name, const std::string& value) { headers[name] = value; }
    std::string getHeader(const std::string& name) const;  // empty when there is none
    void setContentType(const std::string& type) { setHeader("Content-Type", type); }
    void setContentLength(unsigned int length);
    /// What the header says, or else the size of the content.
    unsigned int getContentLength() const;
    std::string getTransferEncoding() const { return getHeader("Transfer-Encoding"); }

    // Both set the length as well.
    void setContent(const std::string& bytes);
    void addContent(const std::string& bytes);

    /// As it is sent.
    std::string stringify() const;

    static std::string encodeBase64(const std::string& data);

protected:
    explicit Message(const std::string& content);
    Message(const Message&) = default;
    Message& operator=(const Message&) = default;
    ~Message() = default;
};

class KVR_API Request : public Message {
public:
    Request(const std::string& method, const Url& url, const std::string& content);

    std::string method, scheme, resource;

    /// Also takes over credentials, if the address has any.
    void setUrl(const Url& url);
    void setHost(const std::string& host) { setHeader("Host", host); }
    void setResource(const std::string& path) { resource = path; }
    void setAuthorization(const std::string& type, const std::string& credentials);
    void setProxyAuthorization(const std::string& type, const std::string& credentials);

    std::string getHost() const;
    /// The usual one of the scheme when none is given. Throws std::runtime_error when it is no
    /// number.
    unsigned short getPort() const;

    std::string getHeadline() const override;
    bool setHeadline(const std::string& line) override;
};

class KVR_API Response : public Message {
public:
    Response(unsigned int code, const std::string& content);

    std::uint32_t status_code;
    std::string status_message;  // may be empty

    bool isOk() const { return status_code == 200; }

    std::string getHeadline() const override;
    bool setHeadline(const std::string& line) override;
};

}  // namespace easy_net::http
