#include "platform/net/testing/TlsServer.h"

#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <signal.h>

#include "base/Files.h"
#include "base/testing/TempFolder.h"

namespace platform::testing {
namespace {

template <auto free>
struct Free {
  template <class T>
  void operator()(T* object) const {
    free(object);
  }
};

}  // namespace

struct TlsServer::Keys {
  explicit Keys(const std::string& hostName)
      : key(EVP_EC_gen("P-256")),
        certificate(X509_new()),
        context(SSL_CTX_new(TLS_server_method())) {
    X509* const x509 = certificate.get();
    X509_set_version(x509, 2);
    ASN1_INTEGER_set(X509_get_serialNumber(x509), 1);
    X509_gmtime_adj(X509_getm_notBefore(x509), -86'400);
    X509_gmtime_adj(X509_getm_notAfter(x509), 86'400);
    X509_set_pubkey(x509, key.get());
    X509_NAME* const name = X509_get_subject_name(x509);
    const auto* const text = reinterpret_cast<const unsigned char*>(hostName.c_str());
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_UTF8, text, -1, -1, 0);
    X509_set_issuer_name(x509, name);
    extend(NID_subject_alt_name, "DNS:" + hostName);
    extend(NID_basic_constraints, "critical,CA:TRUE");
    X509_sign(x509, key.get(), EVP_sha256());
    SSL_CTX_use_certificate(context.get(), x509);
    SSL_CTX_use_PrivateKey(context.get(), key.get());
  }

  void extend(int kind, const std::string& value) const {
    const std::unique_ptr<X509_EXTENSION, Free<X509_EXTENSION_free>> extension(
        X509V3_EXT_conf_nid(nullptr, nullptr, kind, value.c_str()));
    X509_add_ext(certificate.get(), extension.get(), -1);
  }

  std::string pem() const {
    const std::unique_ptr<BIO, Free<BIO_free_all>> memory(BIO_new(BIO_s_mem()));
    PEM_write_bio_X509(memory.get(), certificate.get());
    char* bytes = nullptr;
    const long size = BIO_get_mem_data(memory.get(), &bytes);
    return {bytes, static_cast<size_t>(size)};
  }

  const std::unique_ptr<EVP_PKEY, Free<EVP_PKEY_free>> key;
  const std::unique_ptr<X509, Free<X509_free>> certificate;
  const std::unique_ptr<SSL_CTX, Free<SSL_CTX_free>> context;
  const base::testing::TempFolder folder;
};

TlsServer::TlsServer(const std::string& hostName, Handler handler)
    : handler_(std::move(handler)), keys_(std::make_unique<Keys>(hostName)) {
  authority_ = keys_->folder / "authority.pem";
  if (!base::replaceFile(authority_, keys_->pem())) std::abort();
  server_ = std::make_unique<base::LoopbackServer>([this](base::Connection& peer) { serve(peer); });
}

TlsServer::~TlsServer() {
  server_.reset();
}

void TlsServer::serve(base::Connection& connection) const {
  ::signal(SIGPIPE, SIG_IGN);  // clients that refuse the certificate just go
  const std::unique_ptr<SSL, Free<SSL_free>> tls(SSL_new(keys_->context.get()));
  SSL_set_fd(tls.get(), connection.descriptor());
  if (SSL_accept(tls.get()) != 1) return;
  std::string head;
  char bytes[4096];
  while (head.find("\r\n\r\n") == std::string::npos) {
    const int count = SSL_read(tls.get(), bytes, sizeof bytes);
    if (count <= 0) return;
    head.append(bytes, static_cast<size_t>(count));
  }
  base::HttpResponse response = handler_(head);
  response.headers.emplace("Connection", "close");
  const std::string answer = toBytes(response);
  SSL_write(tls.get(), answer.data(), static_cast<int>(answer.size()));
  SSL_shutdown(tls.get());
}

}  // namespace platform::testing
